/*
 * Describes a container block to the designers: the settings it starts with, its preview and the
 * rows of its settings panel. The form designer gets the full list of rows, while the portal's
 * list picks some of them by path and puts simpler versions of others in between. Many rows depend
 * on another setting through `when`, so the panel changes as values are filled in or cleared. At
 * the end defineDesign joins these pieces under the type 'view'.
 */
import { defineDesign } from '@/components/designer/core/control-design'
import { display, mobileHidden, nameRow, plainSpacing, rowsAt } from '@/components/designer/panel/common-rows'
import { blank, filled, on, onlyWhen } from '@/components/designer/panel/conditions'
import {
  area,
  buttons,
  colour,
  onOff,
  select,
  type Choice,
  type PanelRow,
} from '@/components/designer/panel/rows'
import ViewPreview from './ViewPreview.vue'

/**
 * The phone row and the PC row share these buttons. The empty value means no drawer; the rows for
 * the drawer's width and the window title need a filled `mobiledistype`, so choosing it there
 * hides them.
 */
const drawerEdges = buttons(
  ['ltr', '左侧滑出'],
  ['rtl', '右侧滑出'],
  ['ttb', '上侧滑出'],
  ['btt', '底部滑出'],
  ['', '无'],
)

const vertical: readonly Choice[] = [
  ['flex-start', '开头'],
  ['center', '中心'],
  ['flex-end', '结尾'],
]
/**
 * The form designer adds 'space-between', 'space-around' and 'stretch' to these, while the portal
 * offers just the three.
 */
const horizontal: readonly Choice[] = [
  ['flex-start', '左对齐'],
  ['center', '居中对齐'],
  ['flex-end', '右对齐'],
]

/**
 * A drawer and a docking place on phones shut each other out: with `mobilepos` at 'top' both
 * drawer rows go, and with `mobiledistype` at 'ltr' the docking row goes. To change from one to
 * the other, the current one has to be set back to the empty value first.
 */
const rows: readonly PanelRow[] = [
  nameRow,
  { label: '宽度', path: 'width' },
  { label: '高度', path: 'height' },
  mobileHidden,
  { label: '背景色', path: 'bgcolor', editor: colour() },
  { label: '角弧度', path: 'borderradius', placeholder: '例如:10px' },
  { label: '显示样式', path: 'viewstyle', editor: area(), placeholder: '如：border:1px solid #ccc' },
  {
    ...display,
    // A line of blocks that are each as wide as the page would be none.
    afterEdit(target, panel) {
      // An inline block of '100%' becomes '200px' wide, while one of '300px' keeps its width. The
      // test is for the exact text '100%'.
      if (target.display === 'inline-block' && target.width === '100%') panel.edit(target, 'width', '200px')
    },
  },
  {
    label: '弹出方式-移动端',
    path: 'mobiledistype',
    editor: drawerEdges,
    note: '需结合快速过滤或者查询按钮一起使用,查询按钮中指定"关联筛选条件容器名称"为此容器，移动端显示时，点击查询按钮旁边的过滤图标，会以弹窗的形似显示这里面的内容',
    when: blank('mobilepos'),
  },
  { label: '弹出方式-PC端', path: 'mobiledistypepc', editor: drawerEdges, when: blank('mobilepos') },
  { label: '侧滑窗口宽度', path: 'drawwidth', when: filled('mobiledistype') },
  { label: '窗口标题', path: 'wintitle', when: filled('mobiledistype') },
  {
    label: '移动端停靠',
    path: 'mobilepos',
    editor: buttons(['top', '顶部'], ['bottom', '底部'], ['', '无']),
    note: '移动端显示在窗口位置',
    when: blank('mobiledistype'),
  },
  {
    label: '禁止自动隐藏',
    path: 'notautohidden',
    editor: onOff(),
    note: '顶部或底部停靠时，如果子元素为按钮并且所有按钮为隐藏时，显示块会自动隐藏',
  },
  { label: '停靠高度', path: 'dockheight', note: '移动端顶部/底部停靠位置高度', when: filled('mobilepos') },
  { label: '内容盒子布局', path: 'flex', editor: onOff() },
  ...onlyWhen(on('flex'), [
    { label: '纵轴对齐方式', path: 'alignitems', editor: select([...vertical, ['stretch', '填充']]) },
    {
      label: '单元格内容水平对齐方式',
      path: 'justify',
      editor: select([
        ...horizontal,
        ['space-between', '两端对齐'],
        ['space-around', '空白围绕'],
        ['stretch', '填充'],
      ]),
    },
    {
      label: '单元格内容排列方向',
      path: 'flexdirection',
      editor: select([
        ['row', '横向'],
        ['column', '纵向'],
      ]),
    },
  ]),
  ...plainSpacing,
  { label: '外边距-移动端', path: 'margin_mobile' },
  { label: '内边距-移动端', path: 'padding_mobile' },
]

/**
 * The rows written out here differ from the form's: the style has no area editor, and the
 * alignments lack the extra choices. The others are found by their paths, so a path renamed in
 * `rows` has to be renamed here too.
 */
const portalRows: readonly PanelRow[] = [
  ...rowsAt(rows, 'name', 'width', 'height', 'bgcolor', 'borderradius'),
  { label: '显示样式', path: 'viewstyle', placeholder: '如：border:1px solid #ccc' },
  ...rowsAt(rows, 'display', 'flex'),
  { label: '纵轴对齐方式', path: 'alignitems', editor: select(vertical), when: on('flex') },
  {
    label: '单元格内容水平对齐方式',
    path: 'justify',
    editor: select(horizontal),
    when: on('flex'),
  },
  ...rowsAt(rows, 'flexdirection', 'margin', 'padding'),
]

/**
 * `alignitems` and `justify` are set from the start but have no effect until `flex` is turned on,
 * because innerStyle reads them only then.
 */
const defaults = {
  title: '显示块',
  icon: 'icon iconfont el-icon-c-scale-to-original',
  align: 'middle',
  display: 'block',
  contentdisplay: 'block',
  width: '100%',
  height: '200px',
  flex: false,
  alignitems: 'center',
  justify: 'center',
  gutter: 0,
  cols: [],
}

/**
 * findDesign lays a variant over the design one level deep, so the portal's `defaults` replace the
 * others whole and must repeat them. The height comes after the spread to win: a block starts at
 * 600px on a portal page and at 200px in a form.
 */
export const view = defineDesign({
  type: 'view',
  defaults,
  preview: { frame: 'grid', component: ViewPreview },
  variants: { portal: { defaults: { ...defaults, height: '600px' } } },
  rows: { form: rows, portal: portalRows },
})
