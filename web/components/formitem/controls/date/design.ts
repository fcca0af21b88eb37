import { controlOptions } from '@common/control-options'
import { defineDesign } from '@/components/designer/core/control-design'
import type { EventRow } from '@/components/designer/panel/rows'

const disabledEvent: EventRow = {
  key: 'disabledevent',
  label: '日期禁用事件',
  title: '日期禁用事件,参数:date ，禁用return true,否则 return false',
}

export const date = defineDesign({
  type: 'date',
  defaults: {
    type: 'date',
    title: '日期',
    icon: 'icon iconfont qelu-common-rili-xianxing-xi',
    name: '',
    visible: true,
    field: 'ddate',
    options: controlOptions.date,
  },
  preview: { labelled: true },
  events: { form: [disabledEvent] },
})

export const datetime = defineDesign({
  type: 'datetime',
  defaults: {
    type: 'datetime',
    title: '日期时间',
    icon: 'icon iconfont icon-time',
    name: '',
    visible: true,
    field: 'datetime',
    options: controlOptions.datetime,
  },
  preview: { labelled: true },
})
