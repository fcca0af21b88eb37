import { toast } from '@/lib/messages'
import { leaveFor } from './edits'
import type { FormHost, Row } from './host'
import { isOther } from './other-pages'
import { askForRecord } from './record'

/** So long nobody expects changes by others: pages that have just loaded a record don't ask for it again. */
const freshFor = 60_000

/**
 * An edit has begun on a record that may have stood on the page all day. Others may have changed or submitted it since: the
 * user reads that now, and not when the save is refused. Where nothing is entered yet, the edit ends with their version on
 * the page, so that scripts follow its load and the next edit as they always do. `isOutrun`: the page was just reading it again.
 */
export async function checkForNewer(host: FormHost, isOutrun: boolean): Promise<void> {
  const { record } = host
  const { storedsince, data } = record
  const { keyid, zolva_timstamp: stamp } = data
  if (!keyid || !stamp || (!isOutrun && Date.now() - storedsince < freshFor)) return
  // Without an answer the save will tell.
  const reply = await askForRecord(host, keyid).catch(() => undefined)
  const stored = reply?.result?.data?.head?.[0]
  // What a save has sent meanwhile may be what the answer shows.
  if (!stored || host.record !== record || host.vostate !== 'edit' || host.saving) return
  if (!isChanged(host, stored)) return
  if (host.hasEntries(keyid)) {
    toast.warning('打开后，其他人修改了这张单据，您的修改不能保存。请放弃后在最新的内容上修改', 10_000)
    return
  }
  host.setButtonName('button_giveup')
  const tell = () => toast.note('打开后，其他人修改了这张单据，现在显示的是最新的内容', 6000)
  if (await leaveFor(host, keyid, tell)) host.setRules(true)
}

/** A submission closes the record to all but its approvers. */
const isChanged = (host: FormHost, stored: Row): boolean =>
  isOther(host, stored, host.isapproving ? ['zolva_timstamp'] : undefined)
