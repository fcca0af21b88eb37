/*
 * Lists the setting rows for how a column's values are shown, computed and edited. The value type
 * narrows the display formats, and the rows of the cell editor appear only once the column is
 * editable. The choices of types and editors are read from the shared kind tables, so an input
 * kind without a cell name is not offered.
 */
import { isBlank } from '@common/blank'
import { columnKind } from '@common/fields/column-kinds'
import { inputKinds, type InputKind } from '@common/fields/input-kinds'
import { shownAs, showsNumbers, showsTimes, valueKinds } from '@common/fields/value-kinds'
import { all, notEmptyText, on, onlyWhen } from '@/components/designer/panel/conditions'
import {
  buttons,
  list,
  onOff,
  own,
  select,
  type Choice,
  type PanelRow,
  type Target,
} from '@/components/designer/panel/rows'
import { dateFormats, numberFormats, timeFormats } from '@/components/designer/panel/value-formats'
import { cellEditorRows } from './cell-editor-rows'
import { bound, custom, typed } from './column-kinds'
import FormulaTriggers from './FormulaTriggers.vue'

/** The editors of cells. */
const cellEditors: readonly Choice[] = [
  ['', '无'],
  ...Object.entries<InputKind>(inputKinds).flatMap(([type, { cell }]): Choice[] =>
    cell?.name ? [[type, cell.name]] : [],
  ),
]

/**
 * Both parts are needed: an `editable` left on after the column has changed to a kind without data
 * must not bring the editor rows back.
 */
const editable = all(bound, on('editable'))

/** Those that suit how the column shows its values. */
export function formatsOf(column: Target, numbers: readonly Choice[]): readonly Choice[] {
  // With no value type chosen, and a kind that says nothing of its values, the column may hold
  // dates or numbers, so both groups are offered. With the type `number`, only the blank entry and
  // `numbers` remain.
  const isOpen = isBlank(column.viewtype) && !columnKind(column).shows
  return [
    ['', '无'],
    ...(isOpen || showsTimes(column) ? [...dateFormats, ...timeFormats] : []),
    ...(isOpen || showsNumbers(column) ? numbers : []),
  ]
}

/** How a column's values are shown, computed and edited. */
export const columnValueRows: readonly PanelRow[] = [
  {
    label: '显示类型:',
    path: 'viewtype',
    editor: buttons(...Object.entries(valueKinds).map(([kind, { name }]) => [kind, name] as const)),
    // Choosing a type also resets the alignment, text to the left and anything else to the right,
    // even if another one was picked before. A display format that is already set stays.
    afterEdit(column, panel) {
      panel.edit(column, 'align', shownAs(column) === 'text' ? 'left' : 'right')
      // A date without any format shows as it is stored, with its time zone.
      column.viewformatter ??= ''
    },
    when: typed,
  },
  ...onlyWhen(bound, [
    {
      label: '显示格式串:',
      path: 'viewformatter',
      editor: select((column) => formatsOf(column, numberFormats)),
      note: '以当前绑定数据模型或者数据列表对应字段精度为准',
    },
    { label: '显示零值', path: 'zeroshow', editor: onOff(), when: showsNumbers },
    {
      label: '计算公式:',
      path: 'formula',
      placeholder: '例如 {iquan}*{iprice} 上下文用_this',
      when: notEmptyText('field'),
    },
    { label: '触发对象:', path: 'formulafields', editor: own(FormulaTriggers), when: notEmptyText('field') },
    { label: '允许编辑:', path: 'editable', editor: onOff() },
  ]),
  {
    label: '编辑类型:',
    path: 'edittype',
    editor: select(cellEditors),
    when: editable,
  },
  ...onlyWhen(editable, cellEditorRows),
  {
    label: '枚举显示:',
    path: 'enumarr',
    editor: list({
      head: {},
      inputs: [
        { path: 'code', placeholder: '值' },
        { path: 'name', placeholder: '名称' },
      ],
      add: { text: '添加项目', entry: () => ({ code: '', name: '' }) },
    }),
    // Custom columns qualify whatever their values are; a data column does only while it shows
    // text, so the type `number` hides the list.
    when: (column, panel) => custom(column, panel) || (bound(column, panel) && shownAs(column) === 'text'),
  },
]
