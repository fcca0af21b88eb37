import { createReadStream } from 'node:fs'
import { isIP } from 'node:net'
import { ImapFlow } from 'imapflow'
import { createTransport } from 'nodemailer'
import { shortened } from '../../common/shortened'
import { refuse, Refused, type CallContext } from '../core/operation'
import { megabyte } from '../core/quota'
import { permittedHost } from '../outside/guard'
import { passwordOf, type AccountRow } from './accounts'
import { identityOf, tellingHeaders } from './identity'
import { largestMail, Unsure, type FetchedMail, type MailServer, type WaitingMail } from './mail-server'
import { readAddress } from './recipients'

const seconds = 1000
const timeouts = {
  connectionTimeout: 20 * seconds,
  greetingTimeout: 20 * seconds,
  socketTimeout: 120 * seconds,
}

/** How long a server may talk without coming to the point. The largest mail takes its time. */
const longest = { opening: 60 * seconds, answer: 300 * seconds }

/** So many are asked for at once. */
const [headsAtOnce, mailsAtOnce] = [500, 100]

/** In bytes. The longest line that servers have reason to send names all mails of a mailbox. */
const longestLine = 10 * megabyte

/** Servers elsewhere, by SMTP and IMAP. Certificates are always checked. */
export const realServer: MailServer = {
  async send(account, { path, from, to }, context) {
    const transport = await senderFor(account, context)
    const raw = createReadStream(path)
    try {
      const { rejected } = await transport.sendMail({ envelope: { from, to }, raw })
      return { rejected: rejected.map((address) => readAddress(String(address)) ?? String(address)) }
    } catch (error) {
      const { responseCode } = error as { responseCode?: number }
      if (raw.readableEnded && !responseCode) throw new Unsure(reasonOf(error))
      return refuse(`邮件没有发送：${reasonOf(error)}`)
    } finally {
      raw.destroy()
    }
  },

  async open(account, context) {
    const client = await openMailbox(account, context)
    const hurried = <Item>(items: AsyncIterable<Item>) => inTime(items, client)
    const limit = timeLimit(client, longest.answer)
    try {
      return {
        validity: String((client.mailbox && client.mailbox.uidValidity) || ''),
        uids: (await client.search({ all: true }, { uid: true })) || [],
        look: (uids) => hurried(headsOf(client, uids)),
        fetch: (mails) => hurried(mailsOf(client, mails)),
        close: () => client.close(),
      }
    } catch (error) {
      client.close()
      return refuse(`收邮件服务器：${reasonOf(error)}`)
    } finally {
      clearTimeout(limit)
    }
  },

  async testSending(account, context) {
    const transport = await senderFor(account, context)
    await transport.verify().catch((error: unknown) => refuse(`发邮件服务器：${reasonOf(error)}`))
  },
}

/** Connects to the very address that was checked, under the name that the certificate has to bear. */
async function connectionTo(hostname: string, port: number, { settings }: CallContext) {
  const { address } = await permittedHost({ hostname, port }, settings.relayHosts)
  return { host: address, port, ...(isIP(hostname) ? {} : { servername: hostname }), ...timeouts }
}

async function senderFor(account: AccountRow, context: CallContext) {
  return createTransport({
    ...(await connectionTo(account.send_host, account.send_port, context)),
    secure: Boolean(account.send_ssl),
    auth: { user: account.email, pass: passwordOf(account, context) },
    disableFileAccess: true,
    disableUrlAccess: true,
  })
}

async function openMailbox(account: AccountRow, context: CallContext): Promise<ImapFlow> {
  const client = new ImapFlow({
    ...(await connectionTo(account.fetch_host, account.fetch_port, context)),
    secure: Boolean(account.fetch_ssl),
    auth: { user: account.email, pass: passwordOf(account, context) },
    logger: false,
    disableAutoIdle: true,
    // What is larger is never asked for. Some servers count a little less than they send.
    maxLiteralSize: largestMail + megabyte,
    maxLineLength: longestLine,
    maxResponseSize: largestMail + megabyte + longestLine,
  })
  // The operation that is under way fails with the same reason.
  client.on('error', () => undefined)
  const limit = timeLimit(client, longest.opening)
  try {
    await client.connect()
    await client.mailboxOpen('INBOX', { readOnly: true })
    return client
  } catch (error) {
    client.close()
    return refuse(`收邮件服务器：${reasonOf(error)}`)
  } finally {
    clearTimeout(limit)
  }
}

const timeLimit = (client: ImapFlow, time: number) => setTimeout(() => client.close(), time)

/** Ends the connection when the server takes too long for the next answer. */
async function* inTime<Item>(items: AsyncIterable<Item>, client: ImapFlow): AsyncGenerator<Item> {
  let limit = timeLimit(client, longest.answer)
  try {
    for await (const item of items) {
      clearTimeout(limit)
      yield item
      limit = timeLimit(client, longest.answer)
    }
  } catch (error) {
    throw error instanceof Refused ? error : new Refused(`收取中断：${reasonOf(error)}`)
  } finally {
    clearTimeout(limit)
  }
}

async function* headsOf(client: ImapFlow, uids: readonly number[]): AsyncGenerator<WaitingMail[]> {
  const query = { size: true, internalDate: true, headers: tellingHeaders }
  for (const chunk of chunksOf(uids, headsAtOnce)) {
    const found = new Map<number, WaitingMail>()
    let rows = 0
    for await (const { uid, size = 0, internalDate, headers } of client.fetch(chunk, query, { uid: true })) {
      const received = timeOf(internalDate)
      const identity = identityOf({ head: headers ?? Buffer.of(), size, received })
      if (chunk.includes(uid)) found.set(uid, { uid, size, received, identity })
      // A few more are news about other mails.
      if (++rows > 10 * headsAtOnce) refuse('收取中断：邮件服务器的答复无效')
    }
    yield [...found.values()]
  }
}

async function* mailsOf(client: ImapFlow, mails: readonly WaitingMail[]): AsyncGenerator<FetchedMail> {
  for (const chunk of chunksOf(mails, mailsAtOnce)) {
    for (const mail of chunk)
      if (mail.size > largestMail) yield { ...mail, head: await headOf(client, mail.uid) }
    const fitting = new Map(chunk.filter(({ size }) => size <= largestMail).map((mail) => [mail.uid, mail]))
    if (!fitting.size) continue
    for await (const { uid, source } of client.fetch([...fitting.keys()], { source: true }, { uid: true })) {
      const mail = fitting.get(uid)
      if (mail && source) yield { ...mail, source }
    }
  }
}

function* chunksOf<Item>(items: readonly Item[], size: number): Generator<Item[]> {
  for (let start = 0; start < items.length; start += size) yield items.slice(start, start + size)
}

function timeOf(date: Date | string | undefined): Date {
  const time = new Date(date ?? NaN)
  return isNaN(time.getTime()) ? new Date() : time
}

async function headOf(client: ImapFlow, uid: number) {
  const found = await client.fetchOne(uid, { envelope: true }, { uid: true })
  const { from, subject } = (found && found.envelope) || {}
  return { sender: from?.[0]?.address ?? '', title: subject ?? '' }
}

const reasons: Record<string, string> = {
  EAUTH: '邮箱账号或密码错误',
  ECONNREFUSED: '连接被拒绝，请检查端口',
  ECONNECTION: '连接中断',
  ECONNRESET: '连接中断',
  EConnectionClosed: '连接中断',
  NoConnection: '连接中断',
  ClosedAfterConnectTLS: '连接中断',
  ClosedAfterConnectText: '连接中断',
  ETIMEDOUT: '没有及时应答，请检查端口和 SSL',
  CONNECT_TIMEOUT: '没有及时应答，请检查端口和 SSL',
  GREETING_TIMEOUT: '没有及时应答，请检查端口和 SSL',
  UPGRADE_TIMEOUT: '没有及时应答，请检查端口和 SSL',
}

/** What a mail server said, or why it could not be asked. */
function reasonOf(error: unknown): string {
  const { code = '', message, ...failure } = error as Failure
  const known = failure.authenticationFailed
    ? reasons.EAUTH
    : /certificate|altnames/i.test(message)
      ? '无法验证服务器的证书'
      : (reasons[code] ?? reasons[/ECONN\w+/.exec(message)?.[0] ?? ''])
  const said = failure.responseText ?? (typeof failure.response === 'string' ? failure.response : '')
  const texts = [known, said || (known ? '' : message)]
  return shortened(texts.filter(Boolean).join('：').replace(/\s+/g, ' '), 300)
}

interface Failure {
  code?: string
  message: string
  /** What the server answered, by SMTP and by IMAP. */
  response?: unknown
  responseText?: string
  authenticationFailed?: boolean
}
