import { withBusy } from '@/lib/busy'
import { confirmReplace } from '../core/stored-document'
import type { DefinitionRows } from './use-list'

/** Notices what others save while a definition is being edited, as `createStoredDocument` does for whole documents. */
export interface Others<Row> {
  /** Begins with the row that is edited, or with none for a new definition. */
  begin(row?: Row): void
  /** Loads the list for a save. False when that failed; the user has read why. */
  look(): Promise<boolean>
  /** The row came from this dialog, by a save whose answer got lost. */
  isOwn(row: Row): boolean
  /** Asks when somebody else has changed the row since it was opened. */
  mayReplace(row?: Row): Promise<boolean>
  /** What is sent next. */
  send(record: Row): void
}

export function useOthers<Row extends object>(list: DefinitionRows<Row>): Others<Row> {
  /** The stored row, as far as this page knows. */
  let known = ''
  const sent = new Set<string>()
  // A new one gets its id on the server.
  const textOf = (row?: Row) => (row ? JSON.stringify({ ...row, id: undefined }) : '')

  return {
    begin(row) {
      known = textOf(row)
      sent.clear()
    },

    async look() {
      const focused = document.activeElement
      await withBusy('保存中...', () => list.load())
      // The mask has taken the keyboard away from it.
      if (focused instanceof HTMLElement) focused.focus()
      return !list.failure
    },

    isOwn: (row) => sent.has(textOf(row)),

    async mayReplace(row) {
      const current = textOf(row)
      if (current !== known && !sent.has(current) && !(await confirmReplace())) return false
      known = current
      return true
    },

    send: (record) => void sent.add(textOf(record)),
  }
}
