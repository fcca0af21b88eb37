/** Hands mails to servers elsewhere, by SMTP. This runs in a process of its own. */
import { createReadStream } from 'node:fs'
import { createTransport } from 'nodemailer'
import { say, type Words } from '../../common/sentence'
import { refuse } from '../core/refusal'
import { optionsFor, reasonOf, type Connection } from './connection'
import type { ComposedMail, Delivery } from './mail-server'

export interface Posting extends ComposedMail {
  connection: Connection
}

/** Who was rejected, or why nobody can say whether the mail went out. */
export async function deliver({
  connection,
  path,
  from,
  to,
}: Posting): Promise<Delivery | { unsure: Words }> {
  // Comes before the file is opened, so a host that is not permitted leaves no open stream behind.
  const transport = await transportFor(connection)
  const raw = createReadStream(path)
  try {
    const { rejected } = await transport.sendMail({ envelope: { from, to }, raw })
    return { rejected: rejected.map(String) }
  } catch (error) {
    const { responseCode, rejected } = error as { responseCode?: number; rejected?: unknown[] }
    // The server turned recipients down, which is a result to report by address and not a failed
    // call.
    if (rejected) return { rejected: rejected.map(String), reason: reasonOf(error) }
    // The whole mail was read for sending, but no reply code came back. The server may have
    // accepted it, so calling it unsent could lead to a second copy.
    if (raw.readableEnded && !responseCode) return { unsure: reasonOf(error) }
    return refuse(say`邮件没有发送：${reasonOf(error)}`)
  } finally {
    // If the connection fails early, nobody has read the file to its end and it would stay open.
    raw.destroy()
  }
}

export async function testSending(connection: Connection): Promise<void> {
  const transport = await transportFor(connection)
  await transport.verify().catch((error: unknown) => refuse(say`发邮件服务器：${reasonOf(error)}`))
}

/**
 * Made anew for each call, so the host is checked again each time.
 */
const transportFor = async (connection: Connection) =>
  createTransport({ ...(await optionsFor(connection)), disableFileAccess: true, disableUrlAccess: true })
