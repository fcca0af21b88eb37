/*
 * Each method builds a connection from the account row, starts a talk through startTalk and asks
 * it by name with a limit in seconds. An answer that fails to come is undefined, and the methods
 * turn that into an error. Sending and testing end their talk as soon as they have the answer,
 * while an opened mailbox keeps its own for looking and fetching until the caller's signal ends
 * it.
 */
import { readWords, say } from '../../common/sentence'
import { refuse, type CallContext } from '../core/operation'
import { passwordOf, type AccountRow } from './accounts'
import type { Connection } from './connection'
import { startTalk } from './mail-process'
import { Unsure, type MailServer } from './mail-server'
import { readAddress } from './recipients'

/** How long a server may talk without coming to the point, in seconds. The largest mail takes its time. */
const longest = { opening: 120, looking: 60, fetching: 300, testing: 60, sending: 1200 }

const noAnswer = '邮件服务器没有及时给出有效的答复'

/** Servers elsewhere, by SMTP and IMAP. What they say is read by processes of their own alone. */
export const realServer: MailServer = {
  async send(account, mail, context) {
    const posting = { ...mail, connection: sendingBy(account, context) }
    const answer = await duringTalk(context, (ask) => ask('deliver', posting, longest.sending))
    // Without an answer nobody knows whether the mail went out, so this is told apart from a
    // refusal, which would invite sending it twice.
    if (!answer) throw new Unsure(noAnswer)
    if ('unsure' in answer.value) throw new Unsure(readWords(answer.value.unsure))
    const { rejected, reason } = answer.value
    return {
      rejected: rejected.map((address) => readAddress(address) ?? address),
      ...(reason && { reason: readWords(reason) }),
    }
  },

  async open(account, context, closing) {
    const connection = {
      hostname: account.fetch_host,
      port: account.fetch_port,
      secure: Boolean(account.fetch_ssl),
      ...accessTo(account, context),
    }
    // The same talk serves look and fetch later, so it must not end here. In receiveAll the
    // finally block aborts the signal.
    const ask = await startTalk('fetching', context.user.code, closing)
    const opened = await ask('openMailbox', connection, longest.opening)
    const failed = () => refuse(say`收取中断：${noAnswer}`)
    // refuse throws, so look and fetch exist only once the opening has been answered.
    return {
      ...(opened?.value ?? refuse(say`收邮件服务器：${noAnswer}`)),
      look: async (uids) => (await ask('lookAt', uids, longest.looking))?.value ?? failed(),
      fetch: async (mails, folder) =>
        (await ask('fetchMails', { mails, folder }, longest.fetching))?.value ?? failed(),
    }
  },

  async testSending(account, context) {
    const connection = sendingBy(account, context)
    const answer = await duringTalk(context, (ask) => ask('testSending', connection, longest.testing))
    if (!answer) refuse(say`发邮件服务器：${noAnswer}`)
  },
}

async function duringTalk<Result>(
  { user }: CallContext,
  talk: (ask: Awaited<ReturnType<typeof startTalk>>) => Promise<Result>,
): Promise<Result> {
  const closing = new AbortController()
  try {
    // The await matters: a bare return of the promise would let finally abort the talk before it
    // has answered.
    return await talk(await startTalk('sending', user.code, closing.signal))
  } finally {
    // Runs after failures too, so no talk outlives its one question.
    closing.abort()
  }
}

const sendingBy = (account: AccountRow, context: CallContext): Connection => ({
  hostname: account.send_host,
  port: account.send_port,
  secure: Boolean(account.send_ssl),
  ...accessTo(account, context),
})

const accessTo = (account: AccountRow, context: CallContext) => ({
  auth: { user: account.email, pass: passwordOf(account, context) },
  relayHosts: context.settings.relayHosts,
})
