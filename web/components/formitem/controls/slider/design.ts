/*
 * Describes the slider to the designer, on forms and on portal pages. Both leave out the box rows
 * through `noBox`, and forms add the maximum and minimum after their usual title rows.
 */
import { controlOptions } from '@common/control-options'
import { defineDesign } from '@/components/designer/core/control-design'
import { labelClickEvent } from '@/components/designer/panel/common-rows'
import { number } from '@/components/designer/panel/rows'
import { inputGroups, inputRows, noBox, pageRows } from '../../design/input-rows'
import { pageInput } from '../../design/portal-input'

/**
 * The form design and the page variants both start from these, so a change here reaches both.
 */
const defaults = {
  title: '滑块',
  icon: 'icon iconfont qelu-common-xian',
  field: '',
  options: controlOptions.slider,
}

export const slider = defineDesign({
  type: 'slider',
  defaults,
  variants: pageInput(defaults, controlOptions.slider),
  preview: { labelled: true },
  rows: {
    form: inputRows('form', {
      ...noBox,
      title: [
        ...inputGroups.form.title,
        { label: '最大值', path: 'options.max', editor: number() },
        { label: '最小值', path: 'options.min', editor: number() },
      ],
    }),
    ...pageRows(noBox),
  },
  events: { form: [labelClickEvent] },
})
