import { defineDesign } from '@/components/designer/core/control-design'
import type { EventRow } from '@/components/designer/panel/rows'

const events: readonly EventRow[] = [
  {
    key: 'clickevent',
    label: '消息发送事件',
    title: '消息发送事件,参数:content[内容],sourceid[关联主体ID],parentid[父消息ID]',
  },
  { key: 'unloginevent', label: '未登录事件', title: '未登录事件,参数:无' },
]

export const comment = defineDesign({
  type: 'comment',
  defaults: {
    type: 'comment',
    title: '评论组件',
    icon: 'icon iconfont qelu-common-yinhangqia-xianxing',
    name: '',
    visible: true,
    field: '',
    cols: [],
    options: {},
  },
  preview: { labelled: true },
  events: { form: events },
})
