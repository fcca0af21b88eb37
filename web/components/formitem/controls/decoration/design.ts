/*
 * Describes the big-screen ornament to the designer: its starting values and one flat list of rows
 * whose visibility depends on the chosen style and on data binding. Styles 7, 9 and 11 hold text,
 * so only they offer the binding switch and the font rows. Their content is typed by hand while
 * isbind is off and comes from a field of the data source while it is on.
 */
import { defineDesign } from '@/components/designer/core/control-design'
import { display, spacing } from '@/components/designer/panel/common-rows'
import { all, off, on } from '@/components/designer/panel/conditions'
import { refreshRows } from '@/components/designer/panel/refresh-rows'
import { colour, dataSet, number, onOff, select, type RowCondition } from '@/components/designer/panel/rows'

/** New ornaments hold their style as a number, chosen ones as a text. */
const isStyle =
  (...styles: number[]): RowCondition =>
  ({ displaytype }) =>
    styles.includes(Number(displaytype))

/**
 * A stored '9' becomes 9 and matches; a missing style becomes NaN and matches none.
 */
const holdsText = isStyle(7, 9, 11)
const isBound = on('isbind')

/**
 * The style list counts positions from 0, so its first entry is '1' with the label 样式1 and its
 * last is '12'.
 */
export const decoration = defineDesign({
  type: 'decoration',
  defaults: {
    title: '装饰',
    width: '100%',
    height: '60px',
    fontsize: 20,
    dur: 6,
    displaytype: 1,
    reverse: false,
    colors: 'green,skyblue,orange',
  },
  preview: { frame: 'grid' },
  rows: {
    screen: [
      { label: '宽度', path: 'width' },
      { label: '高度', path: 'height' },
      {
        label: '样式',
        path: 'displaytype',
        editor: select(Array.from({ length: 12 }, (_, at) => [String(at + 1), `样式${at + 1}`] as const)),
      },
      { label: '数据绑定', path: 'isbind', editor: onOff(), when: holdsText },
      { label: '数据源', path: 'datasource', editor: dataSet(), when: isBound },
      { label: '字段名', path: 'field', when: isBound },
      { label: '格式化', path: 'formatter', note: '{value}代表值，如 {value}%', when: isBound },
      display,
      ...spacing,
      { label: '动画时长', path: 'dur', editor: number() },
      { label: '反转显示', path: 'reverse', editor: onOff(), when: isStyle(2, 4) },
      { label: '字体大小', path: 'fontsize', editor: number(), when: holdsText },
      { label: '字体粗细', path: 'fontweight', editor: number(), when: holdsText },
      { label: '字体颜色', path: 'fontcolor', editor: colour(), when: holdsText },
      { label: '颜色取值', path: 'colors' },
      { label: '内容', path: 'text', when: all(off('isbind'), holdsText) },
      ...refreshRows(),
    ],
  },
})
