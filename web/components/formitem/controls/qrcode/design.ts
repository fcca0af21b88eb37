import { defineDesign } from '@/components/designer/core/control-design'
import {
  boundField,
  display,
  fixedName,
  spacing,
  titleRow,
  verticalAlign,
} from '@/components/designer/panel/common-rows'
import { is, not, on } from '@/components/designer/panel/conditions'
import { colour, number, text, type PanelRow } from '@/components/designer/panel/rows'

const look: readonly PanelRow[] = [
  fixedName,
  titleRow,
  { label: '标题颜色', path: 'options.labelcolor', editor: colour() },
  { label: '标题字体大小', path: 'options.labelfontsize', editor: number() },
  { label: '图片大小', path: 'options.size', editor: number() },
  display,
  verticalAlign,
  ...spacing,
]

const pageRows: readonly PanelRow[] = [
  ...look,
  { ...boundField, editor: text(), when: not(on('frommasterdata')) },
]

export const qrcode = defineDesign({
  type: 'qrcode',
  defaults: {
    type: 'qrcode',
    title: '二维码',
    icon: 'icon iconfont qelu-common-erweima',
    name: '',
    visible: true,
    display: 'inline-block',
    field: '',
    options: { fontsize: 12, itemwidth: 80, itemheight: 80, span: 6, size: 200 },
  },
  preview: { labelled: true },
  variants: { portal: { preview: { frame: 'grid' } }, screen: { preview: { frame: 'grid' } } },
  rows: {
    form: [...look, { ...boundField, when: not(is('frommasterdata', true)) }],
    portal: pageRows,
    screen: pageRows,
  },
})
