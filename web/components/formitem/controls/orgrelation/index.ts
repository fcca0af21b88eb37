import { toast } from '@/lib/messages'
import { widgetControl } from '../widget-control'
import { relationEvents } from './events'

/** What a graph can't do without, in the order in which it is asked for. */
const needed = {
  datasource: '组织机构图数据源未设置',
  idfield: '组织机构图主键字段未设置',
  textfield: '组织机构图描述字段未设置',
  itemsfield: '组织机构图子项字段未设置',
}

export const orgrelation = widgetControl({
  type: 'orgrelation',
  view: () => import('@/components/widgets/treemap/OrgRelation.vue'),
  rows: { code: 'datasource', recordFirst: true },
  events: relationEvents,
  register: 'treerefs',
  calls: ['addData', 'removeNode'],
  unset: (config) => Object.entries(needed).find(([setting]) => !config[setting])?.[1],
  tellUnset: (text) => toast.warning(text),
})
