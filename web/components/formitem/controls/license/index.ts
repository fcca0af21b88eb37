import { isOn } from '@common/design'
import { toast } from '@/lib/messages'
import { widgetControl } from '../widget-control'

export const license = widgetControl({
  type: 'license',
  view: () => import('@/components/widgets/license/ZolvaLicense.vue'),
  rows: { code: 'datasource' },
  start({ config: { datasource, options } }) {
    const items = Array.isArray(options?.options) ? (options.options as { bind?: unknown }[]) : []
    if (!datasource && items.some(({ bind }) => isOn(bind))) toast.warning('授权书控件数据源未设定')
  },
})
