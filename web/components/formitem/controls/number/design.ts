/*
 * Sets out what can be configured on a number box in forms, on portal pages and on big screens.
 * Each of the three starts from the shared input rows and puts its own groups in. The limits are
 * offered in all three, while decimals and the step are set in forms only.
 */
import { controlOptions } from '@common/control-options'
import { defineDesign } from '@/components/designer/core/control-design'
import { labelClickEvent } from '@/components/designer/panel/common-rows'
import { on } from '@/components/designer/panel/conditions'
import {
  number as numberBox,
  numeric,
  onByDefault,
  onOff,
  type PanelRow,
} from '@/components/designer/panel/rows'
import { pageDefault } from '../../design/default-values'
import {
  affixes,
  format,
  inputGroups,
  inputRows,
  partEvent,
  placeholder,
  statesWith,
} from '../../design/input-rows'
import { pageInput } from '../../design/portal-input'

const range: readonly PanelRow[] = [
  { label: '最大值', path: 'options.max', editor: numeric() },
  { label: '最小值', path: 'options.min', editor: numeric() },
]
/**
 * Left out for big screens, where the number always has its buttons whatever options.controls
 * says.
 */
const stepButtons: PanelRow = { label: '使用控制按钮', path: 'options.controls', editor: onOff() }

/**
 * Also handed to pageInput, so that the page variants start from the same title and icon.
 */
const defaults = {
  title: '数字框',
  icon: 'icon iconfont qelu-common-biaodanzujian-shurukuang',
  field: '',
  options: controlOptions.number,
}

/**
 * A blank precision counts as 0 decimals and a blank step as 1 when the number is read or moved,
 * which is what the texts beside those rows promise. The step only shows once the buttons are on.
 */
export const number = defineDesign({
  type: 'number',
  defaults,
  variants: pageInput(defaults, { ...controlOptions.number, breadonly: true }),
  preview: { labelled: true },
  rows: {
    form: inputRows('form', {
      binding: [
        ...inputGroups.form.binding,
        format,
        { label: '显示小数零值', path: 'zeroshow', editor: onByDefault() },
      ],
      entry: [placeholder, ...affixes],
      states: [
        ...statesWith(),
        { label: '小数位数', path: 'options.precision', editor: numberBox(), placeholder: '不填写则为整数' },
        ...range,
        stepButtons,
        {
          label: '计数器步长',
          path: 'options.step',
          editor: numberBox(),
          note: '默认1',
          when: on('options.controls'),
        },
      ],
    }),
    portal: inputRows('portal', {
      binding: [...inputGroups.portal.binding, format],
      states: [...statesWith(), ...range, stepButtons],
    }),
    screen: inputRows('screen', {
      defaultValue: [pageDefault, format],
      states: [...statesWith(), ...range],
    }),
  },
  events: { form: [labelClickEvent, partEvent] },
})
