import { isRefused } from '@common/reply'
import type { StampedReply } from '@common/wire/stamp'
import { toast } from '@/lib/messages'
import { Refusal } from '@/lib/request/operation'
import { tellFailure } from '@/lib/tell-failure'
import { stampedSaves, type SentSave } from '../core/stamped-saves'
import type { DefinitionRows } from './use-list'

interface Definition {
  /** A new one gets its id on the server. */
  id?: string
  stamp?: string | undefined
}

interface Access<Row> {
  list: DefinitionRows<Row>
  ask(): Promise<Row[]>
  write(record: Row, tries: Omit<SentSave, 'stamp'>): Promise<StampedReply>
  /** Tells the rows apart on servers that give them no id. */
  nameOf(row: Row): string
  /** Why a new one can't be added to these rows. */
  faultOf?(record: Row, rows: readonly Row[]): string | undefined
}

/** Saves one definition of a list at a time, as `createStoredDocument` does with whole documents. */
export function useSaves<Row extends Definition>({ list, ask, write, nameOf, faultOf }: Access<Row>) {
  /** What the user edits, and the row that it comes from; none for a new definition. */
  let edited = {} as Row
  let opened: Row | undefined

  const textOf = (row?: Row) => (row ? JSON.stringify({ ...row, id: undefined, stamp: undefined }) : '')
  const isOpened = (row: Row) =>
    opened?.id ? row.id === opened.id : opened !== undefined && nameOf(row) === nameOf(opened)

  const saves = stampedSaves({
    comparesTexts: true,
    write: (_text, { stamp, ...tries }) => write({ ...edited, stamp }, tries),
    async read(sent) {
      list.rows = await ask()
      // The answer to its first save got lost: another one would make a second definition.
      opened ??= list.rows.find((row) => sent.has(textOf(row)))
      if (opened?.id) edited.id = opened.id
      const fault = opened ? undefined : faultOf?.(edited, list.rows)
      if (fault) throw new Error(fault)
      const row = list.rows.find(isOpened)
      return { text: textOf(row), stamp: row?.stamp }
    },
  })

  return {
    /** Begins with the row that is edited, or with none for a new definition. */
    begin(row?: Row): void {
      opened = row
      saves.loaded({ text: textOf(row), stamp: row?.stamp })
    },

    /** Gives whether it is stored; why not, the user has read. */
    async save(record: Row): Promise<boolean> {
      edited = record
      const reply = await saves.save(textOf(record))
      if (reply && isRefused(reply)) tellFailure(new Refusal(reply), 'hint')
      if (!reply || isRefused(reply)) return false
      toast.done('保存成功')
      // Should the list not come now, the next edit still begins with what was saved.
      list.rows = list.rows.map((row) => (isOpened(row) ? { ...record, stamp: reply.stamp } : row))
      return true
    },
  }
}
