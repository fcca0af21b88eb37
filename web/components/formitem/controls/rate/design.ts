/*
 * Describes the star rating to the designer for forms, portal pages and big screens. Forms have
 * rows of their own, while the pages adapt the common input rows by replacing groups of them with
 * empty ones.
 */
import { controlOptions } from '@common/control-options'
import { defineDesign } from '@/components/designer/core/control-design'
import { boundField, labelClickEvent, nameRow } from '@/components/designer/panel/common-rows'
import { number, onOff, type PanelRow } from '@/components/designer/panel/rows'
import { inputRows, noBox } from '../../design/input-rows'
import { pageInput } from '../../design/portal-input'

const rows: readonly PanelRow[] = [
  nameRow,
  { ...boundField, note: '字段值必须在 0-最大值 之间' },
  { label: '不可用', path: 'options.disabled', editor: onOff() },
  { label: '锁定', path: 'options.locked', editor: onOff() },
  { label: '否允许半选', path: 'options.allowHalf', editor: onOff() },
  { label: '必填', path: 'options.required', editor: onOff() },
  { label: '最大分值', path: 'options.max', editor: number() },
  { label: '默认值', path: 'options.defaultValue', editor: number() },
]

/**
 * One object serves as the form's defaults and as the base of the page variants, so a change here
 * reaches both. Its options are the shared `controlOptions.rate`.
 */
const defaults = {
  title: '评分',
  icon: 'icon iconfont qelu-common-shoucang',
  field: '',
  options: controlOptions.rate,
}

export const rate = defineDesign({
  type: 'rate',
  defaults,
  variants: pageInput(defaults, controlOptions.rate),
  preview: { labelled: true },
  rows: {
    form: rows,
    portal: inputRows('portal', { size: [], entry: [] }),
    screen: inputRows('screen', { ...noBox, defaultValue: [] }),
  },
  events: { form: [labelClickEvent] },
})
