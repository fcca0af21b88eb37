/*
 * Describes the embedded page to the designer, with one list of rows for forms and one for
 * screens. A placeholder stands in for the page on the canvas, so nothing is loaded while
 * designing.
 */
import { defineDesign } from '@/components/designer/core/control-design'
import { placeholder } from '@/components/designer/canvas/placeholder'
import { nameRow, rowsAt } from '@/components/designer/panel/common-rows'
import { colour, type PanelRow } from '@/components/designer/panel/rows'

const rows: readonly PanelRow[] = [
  nameRow,
  { label: '地址', path: 'options.src' },
  { label: '高度', path: 'height', placeholder: '默认 400px' },
  { label: '宽度', path: 'width', placeholder: '默认 100%' },
]

/**
 * Name and address are picked from the form rows by path. The size is written anew because screens
 * keep it under options, while forms keep it at the top level.
 */
const screenRows: readonly PanelRow[] = [
  ...rowsAt(rows, 'name', 'options.src'),
  { label: '高度', path: 'options.height', placeholder: '默认 400px' },
  { label: '宽度', path: 'options.width', placeholder: '默认 100%' },
  { label: '背景色', path: 'options.bgcolor', editor: colour() },
]

export const iframe = defineDesign({
  type: 'iframe',
  defaults: {
    title: 'IFrame',
    icon: 'icon iconfont qelu-common-yinhangqia-xianxing',
    cols: [],
    options: { src: '', width: '100%', height: '400px' },
  },
  preview: { component: placeholder('IFrame', { sized: true }) },
  rows: { form: rows, screen: screenRows },
})
