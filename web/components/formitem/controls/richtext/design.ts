/*
 * Describes the rich text control to the designer: what a new one starts with, and its rows for
 * forms and portal pages. Both share the size rows and differ in the row that binds a field.
 */
import { controlOptions } from '@common/control-options'
import { defineDesign } from '@/components/designer/core/control-design'
import { formField, inputRows, pageField, width } from '../../design/input-rows'

const size = [{ label: '高度', path: 'options.height' }, width]

export const richtext = defineDesign({
  type: 'richtext',
  defaults: {
    title: '富文本',
    icon: 'icon iconfont qelu-common-quan',
    textlength: 100,
    options: controlOptions.richtext,
  },
  preview: { labelled: true },
  rows: {
    form: inputRows('form', { binding: [formField], size }),
    portal: inputRows('portal', { binding: [pageField], size }),
  },
})
