/*
 * Describes the comment list for the designer, on forms alone, with events for sending a message
 * and for a visitor who is not logged in.
 */
import { defineDesign } from '@/components/designer/core/control-design'
import { onOff, type EventRow } from '@/components/designer/panel/rows'
import { formField, inputRows } from '../../design/input-rows'

const events: readonly EventRow[] = [
  {
    key: 'clickevent',
    label: '消息发送事件',
    title: '消息发送事件,参数:content[内容],sourceid[关联主体ID],parentid[父消息ID]',
  },
  { key: 'unloginevent', label: '未登录事件', title: '未登录事件,参数:无' },
]

/**
 * The empty lists leave these sections without rows of their own. The field row is a copy with
 * another label, so its path stays the shared one.
 */
export const comment = defineDesign({
  type: 'comment',
  defaults: {
    title: '评论组件',
    icon: 'icon iconfont qelu-common-yinhangqia-xianxing',
    field: '',
    cols: [],
    options: {},
  },
  preview: { labelled: true },
  rows: {
    form: inputRows('form', {
      binding: [
        { label: '*类型名称', path: 'target' },
        { label: '*宽度', path: 'commitwidth' },
        { label: '简单输入模式', path: 'bsimple', editor: onOff() },
        { ...formField, label: '*绑定字段名' },
      ],
      size: [],
      defaultValue: [],
      entry: [],
      states: [],
    }),
  },
  events: { form: events },
})
