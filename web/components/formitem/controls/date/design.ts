/*
 * Describes the date and date-time inputs to the designer: what a new one starts with and which
 * rows its panel shows on forms, portal pages and big screens. Both extend the shared input rows
 * with a default value and a format, and only the date can switch to year, month or week. On big
 * screens these extra rows go into the default value group.
 */
import { controlOptions } from '@common/control-options'
import { defineDesign } from '@/components/designer/core/control-design'
import { filled } from '@/components/designer/panel/conditions'
import { select, type EventRow, type PanelRow } from '@/components/designer/panel/rows'
import { dateDefault, defaultValue, pageDateDefault } from '../../design/default-values'
import { format, inputGroups, inputRows } from '../../design/input-rows'
import { pageInput } from '../../design/portal-input'

/**
 * Offered only once a field is bound; the placeholder names the plain date.
 */
const dateType: PanelRow = {
  label: '显示类型',
  path: 'options.datetype',
  editor: select([
    ['date', '日期'],
    ['year', '年'],
    ['month', '年月'],
    ['week', '周'],
  ]),
  placeholder: '日期',
  when: filled('field'),
}

/**
 * The key has to match the entry in dateEvents, which passes the date to the script.
 */
const disabledEvent: EventRow = {
  key: 'disabledevent',
  label: '日期禁用事件',
  title: '日期禁用事件,参数:date ，禁用return true,否则 return false',
}

const dateDefaults = {
  title: '日期',
  icon: 'icon iconfont qelu-common-rili-xianxing-xi',
  field: 'ddate',
  options: controlOptions.date,
}

/**
 * The variant for pages gets a copy of the options with breadonly on, so the shared
 * controlOptions.date stays unchanged.
 */
export const date = defineDesign({
  type: 'date',
  defaults: dateDefaults,
  variants: pageInput(dateDefaults, { ...controlOptions.date, breadonly: true }, { field: 'ddate' }),
  preview: { labelled: true },
  rows: {
    form: inputRows('form', {
      binding: [...inputGroups.form.binding, dateType, format],
      defaultValue: [dateDefault],
    }),
    portal: inputRows('portal', {
      binding: [...inputGroups.portal.binding, dateType, format],
      defaultValue: [pageDateDefault],
    }),
    screen: inputRows('screen', { defaultValue: [pageDateDefault, dateType, format] }),
  },
  events: { form: [disabledEvent] },
})

const datetimeDefaults = {
  title: '日期时间',
  icon: 'icon iconfont icon-time',
  field: 'datetime',
  options: controlOptions.datetime,
}

const momentDefault = defaultValue({ kind: 'datetime' })

export const datetime = defineDesign({
  type: 'datetime',
  defaults: datetimeDefaults,
  variants: pageInput(datetimeDefaults, controlOptions.datetime, { field: 'datetime' }),
  preview: { labelled: true },
  rows: {
    form: inputRows('form', {
      binding: [...inputGroups.form.binding, format],
      defaultValue: [momentDefault],
    }),
    portal: inputRows('portal', {
      binding: [...inputGroups.portal.binding, format],
      defaultValue: [momentDefault],
    }),
    screen: inputRows('screen', { defaultValue: [momentDefault, format] }),
  },
})
