/*
 * Lists the settings of a grid as rows that the designer's panel shows, each tied to a path in the
 * grid's design. The conditions at the top split them into card display and table display, and
 * rows without a condition, such as data source and page size, appear in both. The `columns`
 * argument is passed on to the two editors of `cols`, one for the card template on phones and one
 * for the displayed columns. Choosing a data source has a side effect, as `pageLinesHere` may then
 * change the way of paging.
 */
import { isOn } from '@common/design'
import { all, is, not, off, on, onlyWhen } from '@/components/designer/panel/conditions'
import {
  colourKinds,
  mobileHidden,
  nameRow,
  phoneSizes,
  sizes,
} from '@/components/designer/panel/common-rows'
import type { Panel } from '@/components/designer/panel/panel'
import {
  area,
  buttons,
  buttonsOf,
  colour,
  list,
  number,
  onByDefault,
  onOff,
  own,
  select,
  type PanelRow,
  type Target,
} from '@/components/designer/panel/rows'
import { cardColumns, columnOrder } from './column-lists'
import type { ColumnDialog } from './columns'
import { titledField } from './fields'
import { unstoredColumns } from '@/components/designer/panel/unstored-warnings'
import { cardExample, rowTemplate } from '@/components/designer/panel/row-template'
import { toolbarButtonList } from './toolbar-buttons'

const asCards = on('cardview')
/**
 * The counterpart of `asCards`. Rows for phones depend on it too, and there an unset `mobiletype`
 * counts as `template`, in line with the default of its buttons.
 */
const asTable = off('cardview')
/**
 * Needs both, so the rows for key, children and expansion disappear once cards are switched on,
 * even if `istree` is still set in the design.
 */
const asTree = all(asTable, on('istree'))
const pagedByServer = is('pagetype', 'remote')
/**
 * Everything but `remote` counts, an unset `pagetype` included, which agrees with the `inner`
 * default of the paging row. As the exact opposite of `pagedByServer`, it makes sure that one of
 * the two `sorttype` rows shows at a time. With no `sorttype` stored, remote paging therefore
 * presents sorting as `remote`, and local paging presents it as `inner`.
 */
const pagedHere = not(pagedByServer)
/**
 * The detail rows can rely on this alone, since `mayPivot` holds whenever `bpivot` is on. The
 * switch itself is hidden in one case only: remote paging with `bpivot` off.
 */
const pivoted = on('bpivot')
/** Whoever has switched it on finds where to switch it off. */
const mayPivot = not(all(pagedByServer, off('bpivot')))

/**
 * Types of data source that the selection offers; others are filtered out. A source with code
 * `ds1` and title `Orders` is listed as `Orders(ds1)` and stored as `ds1`.
 */
const sources = ['datalist', 'vobody', 'refer', 'userdef', 'script', 'ajax']
/**
 * Decides whether the kind of totals can be chosen: one column with `autosum` on is enough. A grid
 * whose `cols` is missing or not an array has no sums, so the row stays hidden instead of the test
 * failing.
 */
const isSummed = ({ cols }: Target) =>
  Array.isArray(cols) && (cols as Target[]).some(({ autosum }) => isOn(autosum))

/**
 * Paging and sorting share these two choices but differ in `unset`, the one that applies while the
 * design holds no value.
 */
const doneBy = (unset: 'inner' | 'remote') =>
  buttonsOf(
    [
      ['inner', '本地'],
      ['remote', '远程'],
    ],
    { unset },
  )

/** All lines of a record are there from the start, and new ones would be lost if pages came from the server. */
function pageLinesHere(grid: Target, panel: Panel): void {
  // Runs after the data source was edited. An emptied field or a code that matches no source finds
  // nothing here, and paging stays as it was.
  const source = panel.datasource.find(({ sourcecode }) => sourcecode === grid.datasource)
  // Works in one direction only: going from a `vobody` source to another type leaves `inner` in
  // place. The paging row has no condition, so the value can still be changed by hand afterwards.
  if (source?.type === 'vobody') panel.edit(grid, 'pagetype', 'inner')
}

/** The settings of a grid. */
export const gridRows = (columns: ColumnDialog): readonly PanelRow[] => [
  mobileHidden,
  { label: '禁止单元格点击自动选中', path: 'autoselect', editor: onOff() },
  { label: '背景色', path: 'bgcolor', editor: colour() },
  { label: '高度', path: 'height' },
  { label: '锁定高度', path: 'lockheight', editor: onOff(), note: '始终在此高度区域内占位留白' },
  { label: '移动端高度', path: 'minheight', note: '移动端,如果高度为100%时有效' },
  nameRow,
  { label: '描述', path: 'title' },
  {
    label: '数据源名称',
    path: 'datasource',
    editor: select(
      (_grid, { datasource }) =>
        datasource
          .filter(({ type }) => sources.includes(type))
          .map(({ sourcecode, title }) => [sourcecode, `${title}(${sourcecode})`]),
      { free: true, clearable: true, warning: unstoredColumns },
    ),
    afterEdit: pageLinesHere,
    note:
      '如果数据源为自定义或ajax或script数据源，如果需要支持分页，返回结果中需要有 zolva_totalcount (总记录数)字段 ' +
      '1、自定义查询：结果列中需包含zolva_totalcount 2、ajax和script：返回json数组中，包含zolva_totalcount',
  },

  { label: '卡片显示', path: 'cardview', editor: onOff() },
  ...onlyWhen(asCards, [
    { label: '显示列数', path: 'cardcols', editor: number({ min: 1 }) },
    {
      label: '排列方式',
      path: 'carddirection',
      editor: buttons(['vertical', '垂直'], ['horizontal', '横向']),
    },
    { label: '显示边框', path: 'cardborder', editor: onOff() },
    { label: '标题字段', path: 'cardtitlefield', editor: titledField() },
    { label: '外边距', path: 'cardmargin' },
    { label: '标签样式内容', path: 'cardlabelcss', editor: area() },
    {
      label: '标签样式字段',
      path: 'cardlabelcssfield',
      editor: titledField(),
      placeholder: '带有css内容的数据源字段',
    },
    { label: '内容样式内容', path: 'cardvaluecss', editor: area() },
    {
      label: '内容样式字段',
      path: 'cardvaluecssfield',
      editor: titledField(),
      placeholder: '带有css内容的数据源字段',
    },
  ]),

  { label: '允许批改', path: 'batchedit', editor: onOff(), when: asTable },
  { label: '允许全部显示', path: 'bshowall', editor: onOff(), when: asTable },
  { label: '多维分析', path: 'mdrep', editor: onOff(), when: asTable },
  { label: '允许导出', path: 'export', editor: onOff(), when: asTable },
  { label: '自定义分组', path: 'isgroup', editor: onOff(), when: asTable },
  { label: '多级显示', path: 'istree', editor: onOff(), when: asTable },
  { label: '主键字段', path: 'keyfield', when: asTree },
  { label: '下级属性名称', path: 'childrenfield', when: asTree },
  { label: '默认展开', path: 'bexpand', editor: onOff(), when: asTree },
  {
    label: '序列填充快捷键 Alt+',
    path: 'startkey',
    editor: { kind: 'text', maxLength: 1 },
    placeholder: '起始快捷键,默认s',
    when: asTable,
  },
  {
    path: 'endkey',
    editor: { kind: 'text', maxLength: 1 },
    placeholder: '终止快捷键，默认e',
    when: asTable,
  },

  { label: '单页大小', path: 'pagesize', editor: number({ min: 1 }) },
  {
    label: '分页方式',
    path: 'pagetype',
    editor: doneBy('inner'),
  },
  { label: '交叉显示', path: 'bpivot', editor: onOff(), when: mayPivot },
  { label: '交叉列名', path: 'pivotcol', when: pivoted },
  { label: '汇总列字段集合(逗号隔开)', path: 'pivotcol1', placeholder: '如 iquan,imoney', when: pivoted },
  // Whoever cuts the pages sorts too, unless the design says otherwise.
  { label: '排序方式', path: 'sorttype', editor: doneBy('remote'), when: pagedByServer },
  { label: '排序方式', path: 'sorttype', editor: doneBy('inner'), when: pagedHere },

  {
    label: '移动显示方式',
    path: 'mobiletype',
    editor: buttonsOf(
      [
        ['template', '模板'],
        ['grid', '表格'],
        ['def', '自定义'],
      ],
      { unset: 'template' },
    ),
    when: asTable,
  },
  {
    label: '自定义显示模板',
    path: 'mobiletemplate',
    editor: rowTemplate('mobiletemplate', cardExample),
    when: all(asTable, is('mobiletype', 'def')),
  },
  {
    label: '移动显示模板',
    path: 'cols',
    editor: own(cardColumns(columns)),
    when: all(asTable, is('mobiletype', 'template', undefined, null)),
  },
  { label: '显示列', path: 'cols', editor: own(columnOrder(columns)) },

  { label: '工具栏按钮', path: 'btns', editor: list(toolbarButtonList) },
  { label: '工具栏按钮类型', path: 'toolbartype', editor: buttons(...colourKinds, ['', '无']) },
  { label: '按钮深色模式', path: 'toolbardeep', editor: onOff() },
  ...onlyWhen(asTable, [
    { label: '参照显示表格', path: 'isrefer', editor: onOff() },
    { label: '显示增删行按钮', path: 'addrow', editor: onOff() },
    { label: '显示拷贝行按钮', path: 'copyrow', editor: onOff(), note: '工具栏有其他按钮时才显示' },
    { label: '禁止自定义设定列', path: 'disabledefcol', editor: onOff() },
    { label: '禁止列排序', path: 'disablesortcol', editor: onOff() },
    { label: '默认增行行数', path: 'addrowcount', editor: number({ min: 1 }), when: on('addrow') },
    { label: '显示斑马纹', path: 'stripe', editor: onByDefault() },
    { label: '显示纵向格线', path: 'border', editor: onByDefault() },
    { label: '显示列标题', path: 'showheader', editor: onByDefault() },
    { label: '高亮当前行', path: 'highlightrow', editor: onByDefault() },
    {
      label: '合计类型',
      path: 'summarytype',
      editor: buttonsOf(
        [
          ['client', '当前页合计'],
          ['server', '总合计'],
        ],
        { unset: 'client' },
      ),
      when: isSummed,
    },
  ]),
  { label: '显示尺寸', path: 'size', editor: buttonsOf(sizes, { unset: 'medium' }) },
  { label: '显示尺寸-移动端', path: 'size1', editor: buttons(...phoneSizes) },
]
