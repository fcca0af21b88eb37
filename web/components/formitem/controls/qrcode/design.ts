/*
 * Describes the QR code to the designer for forms, portal pages and big screens. The three share
 * the rows of `look` and differ in the row that binds the field.
 */
import { defineDesign } from '@/components/designer/core/control-design'
import {
  boundField,
  display,
  fixedName,
  spacing,
  verticalAlign,
} from '@/components/designer/panel/common-rows'
import { is, not, on } from '@/components/designer/panel/conditions'
import { number, text, type PanelRow } from '@/components/designer/panel/rows'

const look: readonly PanelRow[] = [
  fixedName,
  { label: '图片大小', path: 'options.size', editor: number() },
  display,
  verticalAlign,
  ...spacing,
]

/**
 * Portal and screen get a text editor for the field. As on forms, the row goes away while
 * `frommasterdata` is on.
 */
const pageRows: readonly PanelRow[] = [
  ...look,
  { ...boundField, editor: text(), when: not(on('frommasterdata')) },
]

export const qrcode = defineDesign({
  type: 'qrcode',
  defaults: {
    title: '二维码',
    icon: 'icon iconfont qelu-common-erweima',
    display: 'inline-block',
    field: '',
    options: { fontsize: 12, itemwidth: 80, itemheight: 80, span: 6, size: 200 },
  },
  preview: { frame: 'grid' },
  rows: {
    form: [...look, { ...boundField, when: not(is('frommasterdata', true)) }],
    portal: pageRows,
    screen: pageRows,
  },
})
