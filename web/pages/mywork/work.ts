import { addressPart } from '@common/address-part'
import type { Edition } from '@common/addresses'
import { heardSentence } from '@common/heard'
import { safeUrl } from '@common/safe-url'
import type { RecordPlace, TaskGroup, WaitingTask } from '@common/wire/inbox'
import { asMarkup } from '@/kit/escape'
import { taskText } from '@/lib/actions/flow'
import { getLang } from '@/lib/translation'

export interface WorkItem extends WaitingTask {
  /** Ticked. */
  bck: boolean
}

export interface WorkGroup extends TaskGroup {
  bck: boolean
  bexpand: boolean
}

/** The kinds of work, each with the title of its page and what forms call its tasks. */
export const workKinds: Record<string, { title: string; type: string }> = {
  sp: { title: '待办事项', type: '1' },
  tz: { title: '知会事项', type: '0' },
  hb: { title: '会办事项', type: '2' },
}

export function workCodeOf({ type, sptype }: Record<string, unknown>): string {
  return String(sptype || type || 'sp')
}

/** What a record is about, in the user's language. It comes as markup, and its pieces as plain texts. */
export function getSummary(markup = ''): string {
  const text = markup.replaceAll('&lt;', '<').replaceAll('&amp;', '&')
  return heardSentence(text) ? asMarkup(getLang(text)) : markup
}

/** A task stays the same one when the list is loaded again, unless its record has changed: who ticked it hasn't read that. */
export const workKey = (item: Omit<WorkItem, 'bck'>) =>
  `${taskText(item)}${item.bs_flowdetail_autoid} ${item.changes ?? ''}`

interface ServerPage {
  baseUrl: string
  edition: Edition
  agentid: unknown
  /** The record waits for the user's approval. */
  isTask: boolean
}

/** The server's own page for records that no form shows. */
export function voucherAddress(
  { cvoucherno, cvoucherid, cnodeid, cversion }: RecordPlace,
  { baseUrl, edition, agentid, isTask }: ServerPage,
): string {
  const isFramework = edition === 'framework'
  const page = isFramework ? 'touch/voucher.aspx?vo=' : 'plat/voucher?voucherno='
  const task = `&sp=1&nodeid=${addressPart(cnodeid)}&version=${addressPart(cversion)}&from=new`
  const agent = isFramework && agentid ? `&agentid=${addressPart(agentid)}` : ''
  const record = `${addressPart(cvoucherno)}&keyid=${addressPart(cvoucherid)}`
  return safeUrl(baseUrl + page + record + (isTask ? task : '') + agent)
}
