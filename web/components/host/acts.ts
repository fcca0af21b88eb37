import { asText } from '@common/heard'
import type { NamedRequest } from '@common/request-names'
import { say } from '@common/sentence'
import { knownOf } from '@/lib/identity'
import { withBusy } from '@/lib/busy'
import { alertBox } from '@/lib/messages'
import { askEarlierAnswer, certain, Unknown } from '@/lib/request/earlier-answer'
import { accepted } from '@/lib/request/operation'
import { holdPage } from '@/lib/unsaved'
import type { busyOrAlert } from './busy-or-alert'

/** What somebody does to records that must not happen twice. */
export interface Act {
  /** What people call it. */
  name: string
  /** What they have written or chosen for it. */
  choice?: string
  send: () => Promise<unknown>
  /** What follows on the page. It may turn out late that the act was done, so this uses the values that were sent. */
  done: () => unknown
  /** Hears why it was not done: mostly somebody else was faster, and the page reads again what is there now. */
  failed?: (error: unknown) => unknown
  /** Changes when the page has read again what this is done to: the user knows then what has become of earlier acts. */
  seen?: unknown
}

interface Doubt {
  act: Act
  request: NamedRequest
}

/** Acts of which nobody could say whether they were done, by their page and what they were done to. */
const doubtsOf = knownOf(() => new Map<string, Doubt>())

/**
 * Does something once and gives what follows. As long as nobody can say whether an earlier act on the same was done,
 * nothing else is done to it. If it was, it stands, whatever the user has changed since, unless they have seen it.
 */
export async function carryOut(page: object, on: string, act: Act): Promise<() => Promise<void>> {
  const open = doubtsOf(page)
  const earlier = open.get(on)
  let sent = earlier?.act ?? act
  const letGo = holdPage()
  try {
    const isDone = earlier && (await askEarlierAnswer(earlier.request))
    if (!isDone || sent.seen !== act.seen) {
      sent = act
      accepted(await certain(act.send()))
    }
    open.delete(on)
  } catch (error) {
    if (error instanceof Unknown && error.request) {
      open.set(on, { act: sent, request: error.request })
      if (sent !== act)
        error.message = asText(say`还不知道上一次的“${nameOf(sent)}”是否完成，这次没有进行。请稍后再试`)
    } else open.delete(on)
    letGo(true)
    act.failed?.(error)
    throw error
  }
  return async () => {
    letGo(sent !== act)
    if (sent !== act) await alertBox(say`上一次的“${nameOf(sent)}”已经生效，这次没有再进行`)
    await sent.done()
  }
}

/** The same under a mask, and what follows once that has gone. False when the user has read why nothing was done. */
export async function doOnce(
  text: string,
  page: object,
  on: string,
  act: Act,
  mask: typeof busyOrAlert = withBusy,
): Promise<boolean> {
  const finish = await mask(text, () => carryOut(page, on, act))
  await finish?.()
  return finish !== undefined
}

const nameOf = ({ name, choice }: Act) => (choice ? say`${name}: ${choice}` : name)
