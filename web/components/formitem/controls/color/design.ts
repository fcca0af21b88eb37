/*
 * Describes the colour picker for the designer: starting values, and form rows whose binding
 * section is narrowed to the single field row.
 */
import { controlOptions } from '@common/control-options'
import { defineDesign } from '@/components/designer/core/control-design'
import { formField, inputRows } from '../../design/input-rows'

export const color = defineDesign({
  type: 'color',
  defaults: {
    title: '取色器',
    icon: 'icon iconfont qelu-common-biaodanzujian-shurukuang',
    field: '',
    textlength: 100,
    options: controlOptions.color,
  },
  preview: { labelled: true },
  rows: { form: inputRows('form', { binding: [formField] }) },
})
