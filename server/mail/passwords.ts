/** Passwords of mail accounts lie encrypted in the database, under a key that never leaves this server. */
import { createCipheriv, createDecipheriv, hkdfSync, randomBytes } from 'node:crypto'
import { storedKey } from '../core/encoding-key'
import type { ServerSettings } from '../core/settings'

type KeySettings = Pick<ServerSettings, 'mailKey' | 'dataFolder'>

const algorithm = 'aes-256-gcm'
/**
 * Stored bytes are nonce, tag, then text. Both directions cut by these sizes, so a change makes
 * passwords stored earlier unreadable.
 */
const [nonceSize, tagSize] = [12, 16]

function keyFrom({ mailKey, dataFolder }: KeySettings): Buffer {
  // A key from the settings wins over the stored one, so setting it later locks out passwords
  // encrypted before.
  const secret = mailKey || storedKey(dataFolder, 'mail.key')
  return Buffer.from(hkdfSync('sha256', secret, '', 'mail accounts', 32))
}

export function encrypt(password: string, settings: KeySettings): string {
  // GCM must not use a nonce twice under one key, so even the same password gets a new one each
  // time.
  const nonce = randomBytes(nonceSize)
  const cipher = createCipheriv(algorithm, keyFrom(settings), nonce)
  const text = Buffer.concat([cipher.update(password, 'utf8'), cipher.final()])
  return Buffer.concat([nonce, cipher.getAuthTag(), text]).toString('base64')
}

/** Nothing when the password was stored under another key. */
export function decrypt(stored: string, settings: KeySettings): string | undefined {
  const bytes = Buffer.from(stored, 'base64')
  try {
    const decipher = createDecipheriv(algorithm, keyFrom(settings), bytes.subarray(0, nonceSize))
    decipher.setAuthTag(bytes.subarray(nonceSize, nonceSize + tagSize))
    // A wrong key or changed bytes show only in final, which throws, so nothing that update gave
    // gets out.
    return decipher.update(bytes.subarray(nonceSize + tagSize), undefined, 'utf8') + decipher.final('utf8')
  } catch {
    return undefined
  }
}
