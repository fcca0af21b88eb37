import { reactive, toRaw } from 'vue'
import { isBlank } from '@common/blank'
import type { GridColumn } from '@common/design'
import { fieldOf } from '@common/fields/field'
import { textOf } from '@/lib/format/text'
import { isLine } from '@/lib/lines'
import { toast } from '@/lib/messages'
import type { Row } from '@/components/host/host'
import { beginningRow, beginRows, startOf } from '@/components/host/record/changes'
import { sharedColumns } from '../core/cell-form'
import { merged, type CopiedCells } from '../core/clipboard-block'
import { tellFaults } from '../cell-faults'
import { isSameColumn } from '../core/columns'
import { isEditable } from '../core/edit-walk'
import { refuses } from '../core/settings'
import { isWrittenAlike } from '../core/value-formula'
import { isFileColumn } from '../files/cell-file'
import type { Grid, GridFeature } from '../grid'
import { allCellRows } from './all-cell-rows'
import type { CellBlock } from './cell-block'
import type { WriteCell } from './writing'
import { inWritingOrder } from './writing-order'

export interface PastedCells {
  /** Spreads a copied block over the rows and columns that begin with this cell. */
  pasteBlock(row: Row, field: string, lines: CopiedCells, column?: GridColumn): Promise<void>
  /** A tick and a file have no empty text. */
  emptyCells(block: CellBlock): Promise<void>
}

/** A new line after its script, as start values are written into it, and the fields that the script has filled. */
interface Begun {
  row: Row
  written: string[]
}

/** A text is no file. */
const takesText = ({ column }: { column: GridColumn }) => isEditable(column) && !isFileColumn(column)

/** Numbers for a column that nobody fills in, but for those that its cells show anyway. */
export function closedNumbers(
  column: GridColumn,
  rows: readonly Row[],
  entered: readonly unknown[],
): string[] {
  if (isEditable(column)) return []
  return entered.flatMap((value, place) => {
    const text = textOf(value).trim()
    const number = Number(text.replaceAll(',', ''))
    const isShown = isWrittenAlike(column, number, Number(rows[place]?.[column.field ?? ''] ?? 0))
    return text && Number.isFinite(number) && !isShown ? text : []
  })
}

type PastedLines = readonly (string | null)[][]

/** What merged cells say of each of their lines. */
function withoutMerged(
  copied: CopiedCells,
  columns: readonly GridColumn[],
  shared: ReadonlySet<GridColumn>,
): PastedLines {
  const above: (string | null)[] = []
  return copied.map((line) =>
    line.map((cell, at) => {
      if (cell !== merged) return (above[at] = cell)
      const column = columns[at]
      // An empty cell would be computed.
      return column && shared.has(column) ? '0' : (above[at] ?? '')
    }),
  )
}

export const pasteCells: GridFeature<PastedCells> = (grid) => {
  /** New rows at the end; where a script decides about every row they come one by one. */
  async function newRows(missing: number): Promise<Row[]> {
    let added: Row[] = []
    if (grid.canChangeRows()) {
      const count = grid.beforeaddrow1 ? 1 : missing
      await grid.rowKeeper?.addRow?.(grid.config.name, count, undefined, (rows) => (added = [...rows]))
    }
    if (!added.length) toast.warning('不能增行，多出的内容没有粘贴')
    return added
  }

  async function spread(
    lines: PastedLines,
    columns: readonly { column: GridColumn; at: number }[],
    targets: Row[],
    write: WriteCell,
    begun: Promise<Begun | undefined>[],
  ): Promise<void> {
    const known = targets.length
    const record = grid.parent?.record
    for (const [place, line] of lines.entries()) {
      if (refuses(await grid.beforeaddrow1?.(grid)) || grid.parent?.record !== record) return
      if (place >= targets.length) targets.push(...(await newRows(lines.length - place)))
      const target = targets[place]
      if (!target) return
      const isNew = place >= known || !isLine(target)
      const isFilled = ({ column, at }: { column: GridColumn; at: number }) =>
        line[at] === null ? !isBlank(target[column.field ?? '']) : line[at]?.trim()
      const filled = columns.filter(isFilled)
      for (const { column, at } of filled) await write(target, column, line[at] ?? '')
      const pasted = filled.map(({ column }) => column.field ?? '')
      if (isNew && grid.afteraddrow1)
        begun.push(grid.pending.during(() => beginLine(reactive(target), pasted), target))
    }
  }

  /** The script after adding rows finds in a new line what was pasted. That stays, with all that has come along. */
  async function beginLine(row: Row, pasted: readonly string[]): Promise<Begun> {
    const filled = { ...row }
    const changed = (since: Row) => Object.keys(row).filter((field) => row[field] !== since[field])
    const kept = [...pasted, ...changed(startOf(row)).filter((field) => !isBlank(row[field]))]
    await beginRows([row], (rows) => grid.afteraddrow1?.(rows, grid), kept)
    const written = changed(filled)
    grid.referWritten(beginningRow(row), filled, written)
    return { row: beginningRow(row, kept), written }
  }

  /**
   * References that the script has filled bring their other fields, asked for once for all lines. The script of value
   * changes has seen the lines without all this.
   */
  async function completeLines(begun: readonly Promise<Begun | undefined>[]): Promise<void> {
    const lines = (await Promise.all(begun)).flatMap((line) => line ?? [])
    const fields = [...new Set(lines.flatMap(({ written }) => written))]
    const unheard = new Map(lines.map(({ row, written }) => [row, written]))
    if (fields.length)
      await grid.parent?.setReferFieldValues?.(false, fields, grid.config.name, [...unheard.keys()], unheard)
  }

  return {
    async pasteBlock(row, field, copied, column = grid.columnsByField[field]) {
      const shown = grid.cellColumns
      const first = shown.findIndex((one) => isSameColumn(one, column))
      const covered = shown.slice(Math.max(0, first)).slice(0, Math.max(...copied.map((line) => line.length)))
      const lines = withoutMerged(copied, covered, sharedColumns(shown))
      const columns = inWritingOrder(covered.map((column, at) => ({ column, at }))).filter(takesText)
      const targets = rowsFrom(grid, row, lines.length)
      if (!targets.length) return
      const begun: Promise<Begun | undefined>[] = []
      const entered = (column: GridColumn) => {
        const { at = -1 } = columns.find((pasted) => toRaw(pasted.column) === column) ?? {}
        return lines.map((line) => line[at])
      }
      const work = (write: WriteCell) => spread(lines, columns, targets, write, begun)
      await grid.writeMany('pasted', work, undefined, entered)
      const cellsAt = (at: number) => lines.map((line) => line[at])
      tellFaults({ closed: covered.flatMap((column, at) => closedNumbers(column, targets, cellsAt(at))) })
      void grid.pending.during(() => completeLines(begun))
    },
    async emptyCells({ rows, columns }) {
      const emptied = columns.filter((column) => takesText({ column }) && fieldOf(column).holds !== 'tick')
      await grid.writeMany('emptied', async (write) => {
        for (const row of rows) {
          for (const column of emptied)
            if (!isBlank(row[column.field ?? '']) && grid.takesKeys(row, column)) await write(row, column, '')
        }
      })
    },
  }
}

/** A row and those below it. They stay the same however the list is sorted meanwhile. */
function rowsFrom(grid: Grid, row: Row, count: number): Row[] {
  const rows = allCellRows(grid)
  const place = rows.indexOf(toRaw(row))
  return place < 0 ? [] : rows.slice(place, place + count)
}
