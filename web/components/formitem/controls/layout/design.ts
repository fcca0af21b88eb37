/*
 * Describes the grid row to the page designer: its starting columns and the property rows for
 * forms, portal pages and screens. The form's list is the fullest, and the other two pick rows out
 * of it by path and add their own. A changed path or label in the form's list can therefore reach
 * all three panels. The values set here are turned into styles by layout-style.ts.
 */
import { defineDesign } from '@/components/designer/core/control-design'
import { mobileHidden, nameRow, plainSpacing, rowsAt } from '@/components/designer/panel/common-rows'
import {
  area,
  colour,
  list,
  numeric,
  onByDefault,
  onOff,
  select,
  type PanelRow,
} from '@/components/designer/panel/rows'
import LayoutPreview from './LayoutPreview.vue'

/**
 * Widths are parts of 24, and a new column starts with 6, a quarter of the row. It has no span1 or
 * span2, so where the layout adapts, spansOf gives it all 24 on the two smaller sizes until they
 * are set. The words start, end, top, middle and bottom are not CSS values; flexPlace translates
 * them, so a new choice must either be valid CSS or get an entry there.
 */
const rows: readonly PanelRow[] = [
  nameRow,
  { label: '高度', path: 'height' },
  { label: '宽度', path: 'width', placeholder: '默认100%' },
  { label: '背景图', path: 'bgimg', placeholder: 'zolva/img下' },
  { label: '移动端自动布局', path: 'bautoformobile', editor: onByDefault() },
  mobileHidden,
  { label: '角弧度', path: 'radius' },
  {
    label: '格线样式',
    path: 'bordercss',
    editor: area(),
    placeholder: '如:1px solid blue',
    note: '写法：直接写样式值，如 2px solid red 2像素宽度 细线 红色',
  },
  { label: '上格线', path: 'topborder', editor: onOff() },
  { label: '右格线', path: 'rightborder', editor: onOff() },
  { label: '下格线', path: 'bottomborder', editor: onOff() },
  { label: '左格线', path: 'leftborder', editor: onOff() },
  { label: '隐藏外侧左格线', path: 'hideleftborder', editor: onOff() },
  { label: '隐藏外侧右格线', path: 'hiderightborder', editor: onOff() },
  { label: '移动端显示格线', path: 'BorderMobile', editor: onOff() },
  { label: '背景色', path: 'bgcolor', editor: colour() },
  {
    label: '列跨度',
    path: 'cols',
    editor: list({
      stacked: true,
      inputs: [
        { label: '小屏<768px', path: 'span2', editor: numeric(), placeholder: '小屏' },
        { label: '中屏>768px', path: 'span1', editor: numeric(), placeholder: '中屏' },
        { label: '大屏>992px', path: 'span', editor: numeric(), placeholder: '大屏' },
      ],
      add: { text: '添加列', entry: () => ({ span: 6, items: [] }) },
    }),
  },
  {
    label: '水平排列方式',
    path: 'justify',
    editor: select([
      ['start', '左对齐'],
      ['end', '右对齐'],
      ['center', '居中对齐'],
      ['space-around', '等间隔对齐'],
      ['space-between', '两侧对齐'],
    ]),
  },
  {
    label: '垂直对齐方式',
    path: 'align',
    editor: select([
      ['top', '居上'],
      ['middle', '居中'],
      ['bottom', '居下'],
      ['stretch', '拉伸'],
    ]),
  },
  {
    label: '水平对齐方式',
    path: 'textalign',
    editor: select([
      ['left', '左对齐'],
      ['right', '右对齐'],
      ['center', '居中对齐'],
    ]),
  },
  { label: '栅格间距', path: 'gutter', editor: numeric() },
  ...plainSpacing,
  { label: '外边距-移动端', path: 'margin_mobile' },
  { label: '内边距-移动端', path: 'padding_mobile' },
]

/**
 * The vertical alignment is written out again instead of picked, because portal pages leave out
 * the stretch choice.
 */
const portalRows: readonly PanelRow[] = [
  ...rowsAt(rows, 'cols', 'justify'),
  {
    label: '垂直对齐方式',
    path: 'align',
    editor: select([
      ['top', '居上'],
      ['middle', '居中'],
      ['bottom', '居下'],
    ]),
  },
  ...rowsAt(rows, 'textalign', 'gutter', 'bgcolor'),
  ...plainSpacing,
]

/**
 * The map copies the column row before renaming it, so the form keeps its own label. The alignment
 * rows come from portalRows, not rows, which keeps stretch out of the screen's list as well.
 */
const screenRows: readonly PanelRow[] = [
  ...rowsAt(rows, 'cols').map((row) => ({ ...row, label: '列选项' })),
  ...rowsAt(portalRows, 'justify', 'align', 'textalign', 'gutter'),
  { label: '栅格间距-移动端', path: 'gutter_mobile', editor: numeric() },
  ...plainSpacing,
  ...rowsAt(rows, 'margin_mobile', 'padding_mobile'),
]

/**
 * Two columns of 12 fill the 24 parts. The empty justify writes no justifyContent at all, since
 * rowStyle drops blank values.
 */
export const layout = defineDesign({
  type: 'layout',
  defaults: {
    title: '等分网格',
    icon: 'icon iconfont qelu-common-icon_yingyongguanli',
    justify: '',
    align: 'middle',
    cols: [
      { span: 12, items: [] },
      { span: 12, items: [] },
    ],
  },
  preview: { frame: 'grid', component: LayoutPreview },
  rows: { form: rows, portal: portalRows, screen: screenRows },
})
