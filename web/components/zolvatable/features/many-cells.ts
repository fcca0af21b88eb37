import { toRaw } from 'vue'
import { isBlank } from '@common/blank'
import type { GridColumn } from '@common/design'
import { asMarkup } from '@/kit/escape'
import { toast } from '@/lib/messages'
import { readValue, type ValueForm } from '@/lib/read-value'
import { failureText, TransportError } from '@/lib/request/failure'
import { getLang } from '@/lib/translation'
import type { Row } from '@/components/host/host'
import { newMoment } from '@/components/host/record/written'
import { askOnce, findRow, type LookUp } from '@/components/host/refer'
import { noFaults, type CellFaults } from '../cell-faults'
import type { Grid } from '../grid'
import { editorOf } from './editing'
import type { Manner } from './writing'
import { areTwins } from './writing-order'

type Settled = 'followed' | 'kept'

/** What the cells of one paste, import or change in bulk have in common. */
export interface ManyCells {
  formOf(column: GridColumn): ValueForm
  faults: CellFaults
  /** When the work began: all values have been entered then. */
  moment: number
  /** Whether somebody is about to enter something into a cell since the work began: that stays. */
  isTypedInto(row: Row, field: string): boolean
  /**
   * Looks a value of this column up, once for all rows that have it, and those of the next rows beside it. Without a
   * connection the others can't be looked up either.
   */
  find(question: LookUp, column: GridColumn): ReturnType<typeof findRow>
  tellFailure(error: unknown): void
  /** The scripts of earlier cells, where later ones don't wait for them. */
  scripts?: Promise<void>[] | undefined
  /** A row follows what was entered into this reference column, or has had the same before. */
  settle(row: Row, column: GridColumn, how: Settled): void
  /** The same of the code, say, that was entered beside this column's name. */
  twinOf(row: Row, column: GridColumn): Settled | undefined
  /** Columns with settings that no look-up can work with; the user has read of them. */
  faulty: Set<GridColumn>
}

/** How many values are looked up beside the one whose row is being written. */
const ahead = 6

/** `entered` gives all that is written into a column, in its order. */
export function manyCells(
  grid: Grid,
  formOf: (column: GridColumn) => ValueForm,
  { runsOn, keepsKnown }: Manner,
  entered: (column: GridColumn) => readonly unknown[],
): ManyCells {
  const moment = newMoment()
  const before = grid.openEditor?.typedText()
  const forms = new Map<GridColumn, ValueForm>()
  const ask = askOnce(findRow)
  const told = new Set<string>()
  const settled = new WeakMap<Row, { column: GridColumn; how: Settled }[]>()
  /** The values of each column, and the words in which it was asked for the last one. */
  const lookUps = new Map<GridColumn, { values: unknown[]; words: string }>()
  let lost: unknown

  function formFor(column: GridColumn): ValueForm {
    const form = forms.get(column) ?? formOf(column)
    forms.set(column, form)
    return form
  }

  function askAhead(question: LookUp, column: GridColumn): void {
    const words = JSON.stringify({ ...question, value: '' })
    const read = (value: unknown) => readValue(value, formFor(column)).value
    const known = lookUps.get(column) ?? { values: [...new Set(entered(column).map(read))], words }
    // Where a script asks for each row in other words, nobody knows those of the next.
    const isSame = known.words === words
    lookUps.set(column, { ...known, words })
    const next = known.values.indexOf(question.value) + 1
    for (const value of isSame ? known.values.slice(next, next + ahead) : [])
      if (!isBlank(value)) ask({ ...question, value }).catch(() => undefined)
  }

  return {
    formOf: formFor,
    faults: noFaults(),
    moment,
    isTypedInto(row, field) {
      const typed = editorOf(grid, row, field)?.typedText()
      return typed !== undefined && typed !== before
    },
    find(question, column) {
      if (lost) return Promise.reject(lost)
      const answer = ask(question)
      askAhead(question, column)
      return answer
    },
    tellFailure(error) {
      const isLost = error instanceof TransportError
      const reason = asMarkup(failureText(error))
      const kept = isLost && !keepsKnown ? `<br/>${getLang('内容已经写入，保存时会再核对')}` : ''
      if (!told.has(reason)) toast.warning(reason + kept, 6000)
      told.add(reason)
      if (isLost) lost = error
    },
    settle(row, column, how) {
      settled.set(toRaw(row), [...(settled.get(toRaw(row)) ?? []), { column, how }])
    },
    twinOf: (row, column) => settled.get(toRaw(row))?.find((other) => areTwins(other.column, column))?.how,
    scripts: runsOn ? [] : undefined,
    faulty: new Set(),
  }
}
