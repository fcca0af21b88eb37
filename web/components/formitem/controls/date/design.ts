import { controlOptions } from '@common/control-options'
import { defineDesign } from '@/components/designer/core/control-design'
import type { EventRow } from '@/components/designer/panel/rows'
import { pageInput } from '../../design/portal-input'

const disabledEvent: EventRow = {
  key: 'disabledevent',
  label: '日期禁用事件',
  title: '日期禁用事件,参数:date ，禁用return true,否则 return false',
}

const dateDefaults = {
  type: 'date',
  title: '日期',
  icon: 'icon iconfont qelu-common-rili-xianxing-xi',
  name: '',
  visible: true,
  field: 'ddate',
  options: controlOptions.date,
}

export const date = defineDesign({
  type: 'date',
  defaults: dateDefaults,
  variants: pageInput(dateDefaults, { ...controlOptions.date, breadonly: true }, { field: 'ddate' }),
  preview: { labelled: true },
  events: { form: [disabledEvent] },
})

const datetimeDefaults = {
  type: 'datetime',
  title: '日期时间',
  icon: 'icon iconfont icon-time',
  name: '',
  visible: true,
  field: 'datetime',
  options: controlOptions.datetime,
}

export const datetime = defineDesign({
  type: 'datetime',
  defaults: datetimeDefaults,
  variants: pageInput(datetimeDefaults, controlOptions.datetime, { field: 'datetime' }),
  preview: { labelled: true },
})
