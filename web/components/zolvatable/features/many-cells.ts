import type { GridColumn } from '@common/design'
import { toast } from '@/lib/messages'
import type { ValueForm } from '@/lib/read-value'
import { failureText, TransportError } from '@/lib/request/failure'
import { getLang } from '@/lib/translation'
import { askOnce, findRow } from '@/components/host/refer'
import type { CellFaults } from '../cell-faults'
import type { Manner } from './writing'

/** What the cells of one paste, import or change in bulk have in common. */
export interface ManyCells {
  formOf(column: GridColumn): ValueForm
  faults: CellFaults
  /** Looks a value up, once for all rows that have it. Without a connection the others can't be looked up either. */
  find: typeof findRow
  tellFailure(error: unknown): void
  /** The scripts of earlier cells, where later ones don't wait for them. */
  scripts?: Promise<void>[] | undefined
  /** Columns with settings that no look-up can work with; the user has read of them. */
  faulty: Set<GridColumn>
}

export function manyCells(
  formOf: (column: GridColumn) => ValueForm,
  { runsOn, keepsKnown }: Manner,
): ManyCells {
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
  let lost: unknown

  return {
    formOf(column) {
      const form = forms.get(column) ?? formOf(column)
      forms.set(column, form)
      return form
    },
    faults,
    find(question) {
      return lost ? Promise.reject(lost) : ask(question)
    },
    tellFailure(error) {
      if (!(error instanceof TransportError)) return console.error(failureText(error))
      const kept = keepsKnown ? '' : `<br/>${getLang('内容已经写入，保存时会再核对')}`
      if (!lost) toast.warning(failureText(error) + kept, 6000)
      lost = error
    },
    scripts: runsOn ? [] : undefined,
    faulty: new Set(),
  }
}
