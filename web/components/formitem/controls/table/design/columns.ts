import { isBlank } from '@common/blank'
import { isOn, type GridColumn } from '@common/design'
import { holdsData } from '@common/fields/column-kinds'
import { say, type Words } from '@common/sentence'
import type { Panel } from '@/components/designer/panel/panel'
import type { PanelRow, Target } from '@/components/designer/panel/rows'
import { withTitle } from '@/components/zolvatable/core/value-formula'
import { copyObject, textOf } from '@/lib/format/text'
import { getLang } from '@/lib/translation'

/** What one designer's dialog does with columns. */
export interface ColumnDialog {
  rows: readonly PanelRow[]
  added: Target
  /** What the settings of a cell editor begin with, where columns have one. */
  settings?: Target
  fault?(column: Target): string | undefined
  /** Takes out what does not go with the column's kind. */
  tidy?(column: Target): void
}

const columnsOf = ({ config }: Pick<Panel, 'config'>) => (config.cols ?? []) as Target[]

/** Columns of data sets and older designs bring no settings for their editor, or only some. */
function completeSettings(column: Target, defaults: Target): void {
  column.options ??= {}
  const options = column.options as Target
  options.options ??= {}
  const settings = options.options as Target
  const missing = 'viewtype' in settings ? { options: [] } : copyObject(defaults)
  for (const [name, value] of Object.entries(missing)) settings[name] ??= value
}

/** Formulas name columns by their titles. */
function followTitle(
  other: Target,
  columns: readonly GridColumn[],
  before: Target,
  { label }: Target,
): Target {
  const [from, to] = [textOf(before.label), textOf(label)]
  if (from === to || !to || isBlank(other.displayFormula)) return other
  return { ...other, displayFormula: withTitle(textOf(other.displayFormula), columns, [from, to]) }
}

/** Edits a copy of a column; without an index a new one is added. */
export function openTableColumnWin(panel: Panel, dialog: ColumnDialog, index = -1): void {
  const { rows, added, settings, fault, tidy } = dialog
  const { config } = panel
  const stored = columnsOf(panel)[index]
  if (stored && settings) completeSettings(stored, settings)
  panel.openEntry({
    title: '添加列',
    width: '70%',
    growing: true,
    entry: { enumarr: [], isflex: false, ...copyObject(stored ?? added) },
    isCopy: true,
    rows,
    fault,
    keep(entry) {
      const column = copyObject(entry)
      tidy?.(column)
      const columns = columnsOf({ config })
      panel.edit(
        config,
        'cols',
        stored
          ? columns.map((other, place) =>
              place === index ? column : followTitle(other, columns, stored, column),
            )
          : [...columns, { ...column, key: Date.now() }],
      )
    },
  })
}

/**
 * Brings in what the data set has gained, hidden at first, and takes out what it has lost. Gives which columns are gone, or
 * why nothing changes.
 */
export function refreshCols(panel: Panel): Words | undefined {
  const source = panel.datasource.find(
    ({ type, sourcecode }) =>
      sourcecode === panel.config.datasource && ['vobody', 'datalist', 'refer'].includes(type),
  )
  // A data set that could not be read has no fields.
  if (!source?.cols.length)
    return panel.config.datasource ? '该数据源没有字段列表，请用“添加新列”' : '请先选择数据源'
  const columns = columnsOf(panel)
  const known = new Set(columns.map(({ field }) => field))
  const offered = new Set<unknown>(source.cols.map(({ field }) => field))
  // Only the designer's own columns of data name their kind, by an empty text. Others may show what scripts bring.
  const isOwn = ({ coltype }: GridColumn) => (coltype ?? null) !== null
  const kept = columns.filter((column) => !isOwn(column) || !holdsData(column) || offered.has(column.field))
  const added = source.cols.filter(({ key, field }) => {
    const isNew = !isBlank(key) && !known.has(field)
    // Data sets may list a field twice.
    if (isNew) known.add(field)
    return isNew
  })
  if (!added.length && kept.length === columns.length) return '数据源没有新的列'
  const hidden = added.map((column) => ({ ...copyObject(column), visible: false }))
  panel.edit(panel.config, 'cols', [...kept, ...hidden])
  const gone = columns.filter((column) => !kept.includes(column)).map(columnTitle)
  return gone.length ? say`数据源没有这些列的字段，已从表格中移除：${gone}` : undefined
}

/** A phone's card has one title. */
export function setMobileTitle(column: Target, panel: Panel): void {
  if (!isOn(column.btitle)) return
  for (const other of columnsOf(panel)) {
    if (other.field !== column.field && isOn(other.btitle)) panel.edit(other, 'btitle', false)
  }
}

export const columnTitle = ({ label }: Target) => getLang(textOf(label)) || '-'
