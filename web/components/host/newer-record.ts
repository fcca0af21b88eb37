import { watch } from 'vue'
import type { RecordReply } from '@common/wire/record'
import { textOf } from '@/lib/format/text'
import { toast } from '@/lib/messages'
import { isRefusal } from './approval/change-state'
import { leaveFor } from './edits'
import type { FormHost, Row } from './host'
import { askForRecord, noRecord } from './record/ask'

/** Submissions and audits leave the stamp. */
export const stateFields = ['zolva_timstamp', 'cstate', 'cvery']

export const isOther = ({ storedhead }: FormHost, stored: Row, fields = stateFields): boolean =>
  fields.some(
    (field) => field in storedhead && field in stored && textOf(stored[field]) !== textOf(storedhead[field]),
  )

/** So long nobody expects changes by others: pages that have just loaded a record don't ask for it again. */
const freshFor = 60_000

/** What others have done to a record, in the words for whoever has entered something by then, and for all others. */
const news = {
  changed: [
    '打开后，这张单据在别处有修改，您的修改不能保存。请放弃后在最新的内容上修改',
    '打开后，这张单据在别处有修改，现在显示的是最新的内容',
  ],
  ended: [
    '这一步审批已经结束，您的修改不能保存。请放弃后核对最新的内容',
    '这一步审批已经结束，现在显示的是最新的内容',
  ],
  gone: [
    '打开后，这张单据已被删除或不再对您开放，您的修改不能保存。如仍需要，请另开一页新增',
    '打开后，这张单据已被删除或不再对您开放',
  ],
} as const

/**
 * However an edit begins on a stored record, which may have stood on the page all day or have come from an old draft: its
 * user reads now what others have done to it since, and not when the save is refused.
 */
export function followEdits(host: FormHost): void {
  watch(
    () => (host.vostate === 'edit' && host.record.isEdited ? host.record : undefined),
    (record) => {
      const isFresh = !host.coming?.key && Date.now() - host.storedsince < freshFor
      // No save waits for the answer.
      if (record && !isFresh) void host.pending.beside(() => checkForNewer(host))
    },
    { flush: 'sync' },
  )
}

/**
 * Where nothing is entered yet, the edit ends with the newest version on the page, so that scripts follow its load and the
 * next edit as they always do.
 */
export async function checkForNewer(host: FormHost): Promise<void> {
  const { record } = host
  const { keyid, zolva_timstamp: stamp } = record.data
  if (!keyid || !stamp) return
  // Without an answer the save will tell.
  const reply = await askForRecord(host, keyid).catch((error: unknown) =>
    isRefusal(error) ? noRecord : undefined,
  )
  const isFree = await host.pending.freed()
  // What a save has sent meanwhile may be what the answer shows.
  const maySaved = host.saving || Object.values(host.unanswered.edits).some(Boolean)
  if (!reply || host.record !== record || host.vostate !== 'edit' || maySaved) return
  const found = newsIn(host, reply)
  if (!found) return
  const [warning, note] = news[found]
  if (!isFree || host.mytmpkeyid || host.hasEntries(keyid)) return toast.warning(warning, 10_000)
  host.setButtonName('button_giveup')
  if (await leaveFor(host, keyid, () => toast.note(note, 6000), 'changed')) host.setRules(true)
}

function newsIn(host: FormHost, { result, result1: task }: RecordReply): keyof typeof news | undefined {
  const stored = result?.data?.head?.[0]
  if (!stored) return 'gone'
  if (host.isapproving && textOf(task?.detailid) !== textOf(host.taskid)) return 'ended'
  // A submission closes the record to all but its approvers.
  return isOther(host, stored, host.isapproving ? ['zolva_timstamp'] : undefined) ? 'changed' : undefined
}
