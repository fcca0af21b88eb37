import { toRaw } from 'vue'
import type { GridColumn } from '@common/design'
import { asMarkup } from '@/kit/escape'
import { toast } from '@/lib/messages'
import type { ValueForm } from '@/lib/read-value'
import { failureText, TransportError } from '@/lib/request/failure'
import { getLang } from '@/lib/translation'
import type { Row } from '@/components/host/host'
import { isWrittenSince, newMoment } from '@/components/host/record/untouched'
import { askOnce, findRow } from '@/components/host/refer'
import type { CellFaults } from '../cell-faults'
import type { Grid } from '../grid'
import { editorOf } from './editing'
import type { Manner } from './writing'
import { areTwins } from './writing-order'

/** What the cells of one paste, import or change in bulk have in common. */
export interface ManyCells {
  formOf(column: GridColumn): ValueForm
  faults: CellFaults
  /** When the work began: all values have been entered then. */
  moment: number
  /** Whether somebody has entered something into a cell since the work began, or is about to: that stays. */
  isOvertaken(row: Row, field: string): boolean
  /** Looks a value up, once for all rows that have it. Without a connection the others can't be looked up either. */
  find: typeof findRow
  tellFailure(error: unknown): void
  /** The scripts of earlier cells, where later ones don't wait for them. */
  scripts?: Promise<void>[] | undefined
  /** A row follows what was entered into this reference column. */
  follow(row: Row, column: GridColumn): void
  /** A row follows the code, say, that was entered beside this column's name. */
  followsTwin(row: Row, column: GridColumn): boolean
  /** Columns with settings that no look-up can work with; the user has read of them. */
  faulty: Set<GridColumn>
}

export function manyCells(
  grid: Grid,
  formOf: (column: GridColumn) => ValueForm,
  { runsOn, keepsKnown }: Manner,
): ManyCells {
  const moment = newMoment()
  const before = grid.openEditor?.typedText()
  const forms = new Map<GridColumn, ValueForm>()
  const faults: CellFaults = {
    unread: [],
    twoDates: [],
    unknown: [],
    several: [],
    limited: [],
    rounded: [],
    refused: [],
  }
  const ask = askOnce(findRow)
  const told = new Set<string>()
  const followed = new WeakMap<Row, GridColumn[]>()
  let lost: unknown

  return {
    formOf(column) {
      const form = forms.get(column) ?? formOf(column)
      forms.set(column, form)
      return form
    },
    faults,
    moment,
    isOvertaken(row, field) {
      const typed = editorOf(grid, row, field)?.typedText()
      return isWrittenSince(row, field, moment) || (typed !== undefined && typed !== before)
    },
    find(question) {
      return lost ? Promise.reject(lost) : ask(question)
    },
    tellFailure(error) {
      const isLost = error instanceof TransportError
      const reason = asMarkup(failureText(error))
      const kept = isLost && !keepsKnown ? `<br/>${getLang('内容已经写入，保存时会再核对')}` : ''
      if (!told.has(reason)) toast.warning(reason + kept, 6000)
      told.add(reason)
      if (isLost) lost = error
    },
    follow(row, column) {
      followed.set(toRaw(row), [...(followed.get(toRaw(row)) ?? []), column])
    },
    followsTwin: (row, column) => (followed.get(toRaw(row)) ?? []).some((other) => areTwins(other, column)),
    scripts: runsOn ? [] : undefined,
    faulty: new Set(),
  }
}
