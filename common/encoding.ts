import { ecb } from '@noble/ciphers/aes.js'
import { isBlank } from './blank'

/**
 * The reversible transport encoding that both clients and the server share: AES-ECB with PKCS#7 padding, as
 * Base64 text. It keeps values readable by the other programs; rights are checked by the server, not by it.
 */
export interface Cipher {
  /** Numbers and booleans go out as their text. An empty text, null and an absent value come back unchanged. */
  encode(value: unknown): string
  /** A text that is no cipher text under this key gives the empty text. */
  decode(text: unknown): string
}

const utf8 = new TextEncoder()
const strictUtf8 = new TextDecoder('utf-8', { fatal: true, ignoreBOM: true })

export function createCipher(key: string): Cipher {
  const keyBytes = utf8.encode(key)
  if (keyBytes.length !== 32) throw new Error('The encoding key must be a text of 32 characters')
  return {
    encode(value) {
      if (isBlank(value)) return value as string
      return toBase64(ecb(keyBytes).encrypt(utf8.encode(String(value))))
    },
    decode(text) {
      if (isBlank(text)) return text as string
      try {
        return strictUtf8.decode(ecb(keyBytes).decrypt(fromBase64(String(text))))
      } catch {
        return ''
      }
    },
  }
}

/** In pieces of whole groups of three bytes: a record with pictures takes a tenth of the time that it would in one. */
function toBase64(bytes: Uint8Array): string {
  let text = ''
  for (let at = 0; at < bytes.length; at += 0x6000) {
    const piece = bytes.subarray(at, at + 0x6000)
    text += btoa(String.fromCharCode.apply(undefined, piece as unknown as number[]))
  }
  return text
}

function fromBase64(text: string): Uint8Array {
  const binary = atob(text)
  const bytes = new Uint8Array(binary.length)
  // On a text of megabytes many times as fast as `Uint8Array.from`.
  for (let at = 0; at < bytes.length; at++) bytes[at] = binary.charCodeAt(at)
  return bytes
}
