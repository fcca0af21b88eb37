/*
 * Describes the urgency choice to the designer, for forms only, with rows for its label, layout
 * and spacing.
 */
import { defineDesign } from '@/components/designer/core/control-design'
import { display, fixedName, spacing, verticalAlign } from '@/components/designer/panel/common-rows'
import { is } from '@/components/designer/panel/conditions'
import { colour, type PanelRow } from '@/components/designer/panel/rows'

/**
 * The width row is shown only while display is inline-block, since a block fills its line by
 * default and needs no width to be placed.
 */
const rows: readonly PanelRow[] = [
  fixedName,
  display,
  { label: '宽度', path: 'width', placeholder: '300px', when: is('display', 'inline-block') },
  { label: '标签名称', path: 'label' },
  { label: '标签宽度', path: 'labelwidth', placeholder: '300px' },
  { label: '标签颜色', path: 'labelcolor', editor: colour() },
  verticalAlign,
  ...spacing,
]

export const flowurgent = defineDesign({
  type: 'flowurgent',
  defaults: {
    title: '提交选项',
    icon: 'icon iconfont qelu-common-liebiao',
    label: '紧急程度',
    labelwidth: '100px',
    labelcolor: 'orange',
    defaultValue: '',
    cols: [],
  },
  preview: { raised: true },
  rows: { form: rows },
})
