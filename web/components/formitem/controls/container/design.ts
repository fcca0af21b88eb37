/*
 * Describes the page container for the designer. The chosen layout decides which rows apply: those
 * for the band above or below, or those for the column at the left or right. Form and portal have
 * separate lists, and the preview sizes the container against the whole canvas instead of its
 * parent.
 */
import { defineDesign } from '@/components/designer/core/control-design'
import { nameRow, rowsAt } from '@/components/designer/panel/common-rows'
import { is, not, on, onlyWhen } from '@/components/designer/panel/conditions'
import { area, buttons, number, onByDefault, onOff, type PanelRow } from '@/components/designer/panel/rows'
import { isBlank } from '@common/blank'
import { isOff } from '@common/design'
import { withUnit } from '@/kit/design-values'
import ContainerPreview from './ContainerPreview.vue'

const isTop = is('layout', 'ud')
/**
 * Covers both vertical layouts, because the band below uses the `header` settings as well. Only
 * 'ud' has the row that hides it.
 */
const hasHeader = is('layout', 'ud', 'du')
const hasAside = is('layout', 'lr', 'rl')
const isLeft = is('layout', 'lr')
const isRight = is('layout', 'rl')
const placeholder = '默认 padding:2px'

/**
 * The rows for left and right edit the same `aside` paths under opposite layouts. Switching from
 * 'lr' to 'rl' therefore changes the label but keeps the width. A fixed band height is offered
 * just while automatic height is off.
 */
const rows: readonly PanelRow[] = [
  nameRow,
  {
    label: '布局方式',
    path: 'layout',
    editor: buttons(['ud', '上下'], ['du', '下上'], ['lr', '左右'], ['rl', '右左']),
  },
  { label: '高度', path: 'height' },
  { label: '最小高度', path: 'minheight' },
  {
    label: '流布局(移动端有效)',
    path: 'flowshow',
    editor: onOff(),
    note: '如果手机端header内容太大导致主区域内容被压缩太小，可以开启此选项，系统就不会默认按照高度100%显示，此时如果主区域中有table控件，而且高度设置为100%，主要要给定一个"移动端高度"设置，否则表格内容会显示异常',
  },
  { label: '主区域样式', path: 'maincss', editor: area(), placeholder },
  { label: '主区域样式-移动', path: 'maincss1', editor: area(), placeholder },
  { label: '侧边栏样式', path: 'asidecss', editor: area(), placeholder },
  { label: '侧边栏样式-移动', path: 'asidecss1', editor: area(), placeholder },
  { label: '显示上/下层', path: 'header.visible', editor: onByDefault(), when: isTop },
  { label: '侧边栏标题', path: 'aside.title', when: hasAside },
  {
    label: '侧边栏标题样式',
    path: 'aside.titlecss',
    editor: area(),
    placeholder: '默认 margin:-10px',
    when: hasAside,
  },
  ...onlyWhen(hasHeader, [
    { label: '上/下边栏标题', path: 'header.title' },
    { label: '上/下边栏样式', path: 'header.topcss', editor: area(), placeholder },
    { label: '上/下边栏样式-移动', path: 'header.topcss1', editor: area(), placeholder },
    { label: '上/下层自动高度', path: 'header.auto', editor: onOff() },
    { label: '上/下层高度', path: 'header.height', editor: number(), when: not(on('header.auto')) },
  ]),
  { label: '显示左侧', path: 'aside.visible', editor: onByDefault(), when: isLeft },
  { label: '左边宽度', path: 'aside.width', editor: number(), when: isLeft },
  { label: '默认隐藏侧边栏', path: 'aside.defhidden', editor: onOff(), when: isLeft },
  { label: '显示右侧', path: 'aside.visible', editor: onByDefault(), when: isRight },
  { label: '右边宽度', path: 'aside.width', editor: number(), when: isRight },
]

/**
 * Portal pages have no 'du', so their band is always the upper one and its rows ask for `isTop`.
 * Visibility is edited with `onOff` here, not with `onByDefault` as on forms.
 */
const portalRows: readonly PanelRow[] = [
  { label: '布局方式', path: 'layout', editor: buttons(['ud', '上下'], ['lr', '左右'], ['rl', '右左']) },
  ...rowsAt(rows, 'height'),
  { label: '显示上层', path: 'header.visible', editor: onOff(), when: isTop },
  { label: '上层高度', path: 'header.height', editor: number(), when: isTop },
  { label: '显示左侧', path: 'aside.visible', editor: onOff(), when: isLeft },
  { label: '左边宽度', path: 'aside.width', editor: number(), when: isLeft },
  { label: '显示右侧', path: 'aside.visible', editor: onOff(), when: isRight },
  { label: '右边宽度', path: 'aside.width', editor: number(), when: isRight },
]

/**
 * Controls are read from `mainitems`, `headeritems` and `asideitems` by the code that shows or
 * hides areas, not from the `items` inside each area. The layout starts as 'ud', so the header
 * applies at once and the column waits for 'lr' or 'rl'.
 */
export const container = defineDesign({
  type: 'container',
  defaults: {
    title: '页面容器',
    icon: 'icon iconfont  icon iconfont qelu-common-mobankuangjia-xianxing',
    height: '100%',
    mainitems: [],
    headeritems: [],
    asideitems: [],
    layout: 'ud',
    aside: { visible: true, width: 300, items: [] },
    header: { type: 'header', height: 80, visible: true, items: [] },
    main: { type: 'main', visible: true, items: [] },
  },
  preview: {
    frame: 'grid',
    component: ContainerPreview,
    // It grows with what it holds, and is the one control that goes from the canvas while it is invisible.
    box({ visible, height }) {
      // No height means '100%', which also decides `flexGrow` below: full height leaves growing to
      // the style sheet, any other height sets it to 0.
      const size = withUnit(height) || '100%'
      // A percentage is taken of `--whole-height`: '50%' gives `calc(var(--whole-height) * 0.5)`.
      // For '300px' this is `false`, and the size itself becomes the minimum.
      const share = size.endsWith('%') && `calc(var(--whole-height) * ${parseFloat(size) / 100})`
      // `height` stays automatic so that the box can outgrow its minimum. A blank `visible` must
      // not hide it, hence the test before `isOff`.
      return {
        height: 'auto',
        minHeight: share || size,
        flexGrow: size === '100%' ? undefined : 0,
        ...(!isBlank(visible) && isOff(visible) ? { display: 'none' } : {}),
      }
    },
  },
  rows: { form: rows, portal: portalRows },
})
