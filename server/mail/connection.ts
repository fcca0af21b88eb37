/** How the processes that talk to mail servers elsewhere reach them. */
import { isIP } from 'node:net'
import { say, type Words } from '../../common/sentence'
import { shortened } from '../../common/shortened'
import { permittedHost } from '../outside/guard'

export interface Connection {
  hostname: string
  port: number
  secure: boolean
  auth: { user: string; pass: string }
  /** Inner hosts that may be asked all the same. */
  relayHosts: string[]
}

const seconds = 1000
const timeouts = {
  connectionTimeout: 20 * seconds,
  greetingTimeout: 20 * seconds,
  socketTimeout: 120 * seconds,
}

/** Connects to the very address that was checked, under the name that the certificate has to bear. */
export async function optionsFor({ hostname, port, secure, auth, relayHosts }: Connection) {
  const { address } = await permittedHost({ hostname, port, use: 'mail' }, relayHosts)
  const servername = isIP(hostname) ? {} : { servername: hostname }
  return { host: address, port, secure, auth, ...servername, ...timeouts }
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
export function reasonOf(error: unknown): Words {
  const { code = '', message, ...failure } = error as Failure
  const known = failure.authenticationFailed
    ? reasons.EAUTH
    : /certificate|altnames/i.test(message)
      ? '无法验证服务器的证书'
      : /SSL routines/i.test(message)
        ? '端口和 SSL 设置不符'
        : (reasons[code] ?? reasons[/ECONN\w+/.exec(message)?.[0] ?? ''])
  const said = failure.responseText ?? (typeof failure.response === 'string' ? failure.response : '')
  const answer = shortened((said || message).replace(/\s+/g, ' '), 300)
  return known ? (said ? say`${known}：${answer}` : known) : answer
}

interface Failure {
  code?: string
  message: string
  /** What the server answered, by SMTP and by IMAP. */
  response?: unknown
  responseText?: string
  authenticationFailed?: boolean
}
