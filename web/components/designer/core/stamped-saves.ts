import { shallowReactive } from 'vue'
import { isRefused } from '@common/reply'
import { companyFiles, type LaterSave, type StampedReply } from '@common/wire/stamp'
import { withBusy } from '@/lib/busy'
import { confirmRisk } from '@/lib/messages'
import { certain } from '@/lib/request/earlier-answer'
import { TransportError } from '@/lib/request/failure'
import { Refusal } from '@/lib/request/operation'
import { newTries } from '@/lib/request/tries'
import { getLang } from '@/lib/translation'
import { tellLists } from './tell-lists'

/** What the server holds, as far as a page knows. Some servers count no saves. */
export interface Stored {
  text?: string
  stamp?: string | undefined
}

/** Belongs to the values of a request that acts on what is stored. */
export interface SentStamp {
  stamp?: string
}

/** Belongs to the values of a save. By its tries the server knows a page that got no answer. */
export type SentSave = SentStamp & ReturnType<ReturnType<typeof newTries>>

interface Access<Reply> {
  write(text: string, sent: SentSave): Promise<Reply>
  /** Gives what is stored now. `sent` are this page's texts that may have arrived. */
  read?(sent: ReadonlySet<string>): Promise<Stored>
  /** Where the server counts no saves, the stored text is compared before each save. Needs `read`. */
  comparesTexts?: boolean
  busily?: typeof withBusy
}

export interface StampedSaves<Reply> {
  /** What the page knows the stored content by. */
  readonly stamp: string | undefined
  /** A save may have arrived that nobody has answered: until the next answer the page doesn't know what is stored. */
  readonly isInDoubt: boolean
  /** What the page begins with. */
  loaded(stored: Stored): void
  /**
   * Saves under a mask, and asks before that replaces what somebody else has saved. Gives the server's reply, which may
   * be a refusal; nothing when the user has read why there is none, or would not replace it.
   */
  save(text: string): Promise<Reply | undefined>
}

/** The saves of something that designers share: `common/wire/stamp.ts` tells how they get along. */
export function stampedSaves<Reply extends StampedReply>({
  write,
  read = async () => ({}),
  comparesTexts = false,
  busily = withBusy,
}: Access<Reply>): StampedSaves<Reply> {
  let known: Stored = {}
  let tries = newTries()
  /** Texts that may have arrived without an answer, since the last accepted save. */
  const sent = shallowReactive(new Set<string>())
  const isOwn = ({ text }: Stored) => text !== undefined && sent.has(text)

  function loaded(stored: Stored): void {
    known = stored
    tries = newTries()
    sent.clear()
  }

  /** Gives the reply, or who else has saved since the page saw what it replaces. */
  async function send(text: string, seen: Stored): Promise<{ reply?: Reply; changed?: LaterSave }> {
    let { stamp } = seen
    if (comparesTexts && stamp === undefined && seen.text !== undefined) {
      const current = await read(sent)
      stamp = current.stamp
      if (current.text !== seen.text && !isOwn(current)) return { changed: { stamp, person: '', time: '' } }
    }
    const reply = await certain(write(text, { ...tries(), ...(stamp !== undefined && { stamp }) })).catch(
      (error: unknown) => {
        if (error instanceof TransportError) sent.add(text)
        throw error
      },
    )
    return reply.changed ? { changed: reply.changed } : { reply }
  }

  return {
    loaded,
    get stamp() {
      return known.stamp
    },
    get isInDoubt() {
      return sent.size > 0
    },
    async save(text) {
      const attempt = (seen: Stored) => busily('数据保存中...', () => send(text, seen).catch(refusal<Reply>))
      let outcome = await attempt(known)
      while (outcome?.changed) {
        if (!(await mayReplace(outcome.changed))) return undefined
        outcome = await attempt({ stamp: outcome.changed.stamp })
      }
      const reply = outcome?.reply
      if (reply && !isRefused(reply)) {
        loaded({ text, stamp: reply.stamp })
        tellLists()
      }
      return reply
    },
  }
}

/**
 * Deletes or publishes something as it is stored. Asks first when somebody else has saved since the stamp; gives nothing
 * when the user would rather look.
 */
export async function sendSeen<Reply extends StampedReply>(
  stamp: string | undefined,
  send: (stamp: SentStamp) => Promise<Reply | undefined>,
): Promise<Reply | undefined> {
  let reply = await send(stamp === undefined ? {} : { stamp })
  while (reply?.changed) {
    const { person, time, stamp: later } = reply.changed
    const question = '{0} 在 {1} 保存过该内容，您看到的不是最新的内容，确认继续吗？'
    if (!(await confirmRisk(named(question, person, time), '继续'))) return undefined
    reply = await send(later === undefined ? {} : { stamp: later })
  }
  if (reply && !isRefused(reply)) tellLists()
  return reply
}

const named = (question: string, person: string, time: string): string =>
  getLang(question)
    .replace('{0}', () => (person === companyFiles ? getLang(person) : person))
    .replace('{1}', () => time)

/** What can't be read for a refusal can't be saved for the same reason. */
function refusal<Reply>(error: unknown): { reply: Reply; changed?: never } {
  if (error instanceof Refusal) return { reply: error.reply as Reply }
  throw error
}

/** Nobody is named when the thing was deleted, or where the server does not know. */
function mayReplace({ person, time }: LaterSave): Promise<boolean> {
  const question = person
    ? '{0} 在 {1} 保存过该内容，继续保存会覆盖其修改，确认覆盖吗？'
    : '打开后，该内容已被他人修改或删除。继续保存会覆盖，确认覆盖吗？'
  return confirmRisk(named(question, person, time), '替换')
}
