import { watch } from 'vue'
import { isRefused } from '@common/reply'
import type { StampedReply } from '@common/wire/stamp'
import { loading, toast } from '@/lib/messages'
import { accepted, Refusal } from '@/lib/request/operation'
import { tellFailure } from '@/lib/tell-failure'
import { sendSeen, stampedSaves, type SentSave, type SentStamp } from '../core/stamped-saves'
import { useDraft } from './use-draft'
import { useList } from './use-list'

interface Definition {
  /** A new one gets its id on the server. */
  id?: string
  stamp?: string | undefined
}

interface Access<Row> {
  ask(): Promise<Row[]>
  /** Begins the message that the list can't be read. */
  failed?: string
  write(record: Row, tries: Omit<SentSave, 'stamp'>): Promise<StampedReply>
  /** Tells the rows apart on servers that give them no id. */
  nameOf(row: Row): string
  /** What the dialog edits: a copy of a row, or a new definition. */
  draftOf(row?: Row): Row
  /** What comes from a test run. */
  result?: keyof Row
  /** Others know it by its name. */
  mayRename(former: string, rows: readonly Row[]): Promise<boolean>
  /** Why a new one can't be added to these rows. */
  faultOf?(record: Row, rows: readonly Row[]): string | undefined
}

/** Definitions in a list; one at a time is edited and saved, as `createStoredDocument` does with whole documents. */
export function useDefinitions<Row extends Definition>(access: Access<Row>) {
  const { ask, write, nameOf, faultOf, draftOf, mayRename } = access
  const list = useList(ask, access.failed)
  const draft = useDraft(access.result)
  /** What the user edits, and the row that it comes from; none for a new definition. */
  let edited = {} as Row
  let opened: Row | undefined
  let formerName = ''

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

  void list.load()
  // Also what was saved without an answer.
  watch(
    () => draft.isOpen,
    (isOpen) => isOpen || void list.load(),
  )

  return {
    list,
    draft,

    /** Without a row, a new definition. */
    edit(row?: Row): void {
      opened = row
      formerName = row ? nameOf(row) : ''
      saves.loaded({ text: textOf(row), stamp: row?.stamp })
      draft.edit(draftOf(row))
    },

    /** Gives whether it is stored; why not, the user has read. */
    async save(record: Row): Promise<boolean> {
      if (formerName && formerName !== nameOf(record) && !(await mayRename(formerName, list.rows)))
        return false
      edited = record
      const reply = await saves.save(textOf(record))
      if (reply && isRefused(reply)) tellFailure(new Refusal(reply), 'hint')
      if (!reply || isRefused(reply)) return false
      toast.done('保存成功')
      // Should the list not come now, the next edit still begins with what was saved.
      list.rows = list.rows.map((row) => (isOpened(row) ? { ...record, stamp: reply.stamp } : row))
      draft.isOpen = false
      return true
    },

    /** Deletes it as the list shows it, under a mask. False when it stays; the user has read why. */
    async remove(
      row: Row,
      text: string,
      send: (stamp: SentStamp) => Promise<StampedReply>,
    ): Promise<boolean> {
      try {
        const reply = await sendSeen(row.stamp, async (stamp) => {
          const mask = loading(text)
          return send(stamp).finally(mask.close)
        })
        if (!reply) return false
        accepted(reply)
        void list.load()
        return true
      } catch (error) {
        tellFailure(error, 'hint')
        return false
      }
    },
  }
}
