/*
 * Puts together the setting rows of a column dialog: first those of the column itself, then those
 * for links, templates and elements, then those for values and cell editors. The `coltype` row
 * steers much of the rest, because conditions read the column's kind: a `selection` column loses
 * its title row and gains the single-choice switch, while a `formula` column gets the button for
 * its display formula. Rows wrapped in `onlyWhen(bound, …)` need a column that holds data.
 */
import { any, not, on, onlyWhen } from '@/components/designer/panel/conditions'
import {
  buttons,
  codeArea,
  onByDefault,
  onOff,
  own,
  type ListEditor,
  type PanelRow,
} from '@/components/designer/panel/rows'
import { columnContentRows } from './column-content-rows'
import { bound, kind, kindChoices, link } from './column-kinds'
import { columnValueRows } from './column-value-rows'
import { showFormula } from './display-formula'
import { columnField } from './fields'
import MergeField from './MergeField.vue'

/**
 * Used for the upper header and the default sort order. `formColumns.tidy` empties `parentlabel`
 * on columns that are neither data nor link, so widening this condition alone would offer a header
 * that is dropped when the column is kept.
 */
const boundOrLink = any(bound, link)

/**
 * Shared by the cells and the header; `as const` keeps each entry a pair of value and name instead
 * of a loose array of strings.
 */
const alignments = [
  ['left', '左'],
  ['center', '中'],
  ['right', '右'],
] as const

/** What a column has whatever stands in its cells, and what it has of its field. */
export const ownRows: readonly PanelRow[] = [
  { label: '列标题:', path: 'label', when: not(kind('selection')) },
  { label: '父列名:', path: 'parentlabel', when: boundOrLink },
  {
    label: '宽度',
    path: 'width',
    editor: { kind: 'numeric' },
    note: '可填写数字或百分比，如 100 或者 20%',
  },
  {
    label: '显示类型:',
    path: 'coltype',
    editor: kindChoices(),
  },
  {
    path: 'displayFormula',
    editor: {
      kind: 'action',
      action: { text: '编辑值公式', run: showFormula },
      filled: 'displayFormula',
    },
    when: kind('formula'),
  },
  { label: '只允许单选:', path: 'singlesel', editor: onOff(), when: kind('selection') },
  { label: '移动端列跨度:', path: 'mobilecol' },
  { label: '移动端标签宽度:', path: 'labelWidth' },
  {
    label: '固定方式:',
    path: 'fixed',
    editor: buttons(['left', '左侧固定'], ['right', '右侧固定'], ['', '不固定']),
  },
  { label: '内容对齐方式:', path: 'align', editor: buttons(...alignments) },
  { label: '标题对齐方式:', path: 'headeralign', editor: buttons(...alignments) },
  {
    label: '默认排序方式:',
    path: 'sortinfo',
    editor: buttons(['asc', '升序'], ['desc', '降序'], ['', '无']),
    when: boundOrLink,
  },
  { label: '超长截取:', path: 'showoverflow', editor: onOff() },
  { label: '拖动列宽:', path: 'resizable', editor: onByDefault() },
  { label: '列过滤:', path: 'filterable', editor: onOff(), when: bound },
  {
    label: '单元格样式定义脚本',
    path: 'cellcolorset',
    editor: codeArea(),
    placeholder: '示例:return {background:blue}',
    note: '参数:row,column，Json对象作为返回值,如 {backgroundColor:"#ccc",color:"#fff"}',
    when: bound,
  },
  {
    label: '关联表达式',
    path: 'visibleformula',
    editor: codeArea(2),
    placeholder: "示例:return this.form.data.cmemo=='1'",
    note: '可动态控制隐藏显示(返回true/false方式),通过this.form获取窗体数据,返回true/false；如 return this.form.data.cmemo=="1"',
  },
  ...onlyWhen(bound, [
    {
      label: '绑定字段:',
      path: 'field',
      editor: columnField(),
      beside: {
        text: '复制字段名',
        icon: 'el-icon-document-copy',
        // Without the fallback, a column that has no field yet would copy the word "undefined".
        run: ({ field }, panel) => panel.copyField(String(field ?? '')),
      },
    },
    { label: '允许排序:', path: 'sortable', editor: onOff() },
    { label: '自动合计:', path: 'autosum', editor: onOff() },
    { label: '合并行:', path: 'automerge', editor: onOff() },
    { label: '合并依据:', editor: own(MergeField), when: on('automerge') },
    { label: '允许为空:', path: 'allownull', editor: onOff() },
    { label: '禁止搜索:', path: 'disablefilter', editor: onOff() },
    { label: '禁止自定义隐藏:', path: 'nothidden', editor: onOff() },
  ]),
]

/** The settings of a grid column, as its dialog has them. */
export const columnRows = (elements: ListEditor): readonly PanelRow[] => [
  ...ownRows,
  ...columnContentRows(elements),
  ...columnValueRows,
]
