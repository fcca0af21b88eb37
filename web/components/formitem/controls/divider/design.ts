/*
 * Describes the divider to the designer, with the same rows on forms and portal pages; its text,
 * style, position and direction all live under options.
 */
import { defineDesign } from '@/components/designer/core/control-design'
import { fixedName, titleRow } from '@/components/designer/panel/common-rows'
import { area, buttons, type PanelRow } from '@/components/designer/panel/rows'

const rows: readonly PanelRow[] = [
  fixedName,
  titleRow,
  { label: '显示文本', path: 'options.label' },
  { label: '显示文本样式', path: 'options.labelcss', editor: area() },
  { label: '文本显示位置', path: 'options.contentposition', editor: buttons('left', 'right', 'center') },
  { label: '线条方向', path: 'options.direction', editor: buttons('horizontal', 'vertical') },
]

export const divider = defineDesign({
  type: 'divider',
  defaults: {
    title: '分割线',
    icon: 'icon iconfont qelu-common-ditu-youxia-suofang',
    textalign: 'left',
    options: { datasource: '', direction: 'horizontal', contentposition: 'center', label: '' },
  },
  preview: {
    frame: 'grid',
    // A vertical line has to sit inline beside its neighbours; a horizontal one, or one without
    // options, adds no style.
    box: ({ options }) => (options?.direction === 'vertical' ? { display: 'inline-block' } : {}),
  },
  rows: { form: rows, portal: rows },
})
