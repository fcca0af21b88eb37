import { createCipher, type Cipher } from '@common/encoding'
import { settings } from './settings'
import { store } from './store'

let cipher: Cipher | undefined

function currentCipher(): Cipher {
  return (cipher ??= createCipher(settings().encodingKey ?? ''))
}

export const encode: Cipher['encode'] = (value) => currentCipher().encode(value)

export const decode: Cipher['decode'] = (text) => currentCipher().decode(text)

/** Encodes a record in place: scripts know that their record is changed. */
export function encodeObj<T extends object>(record: T): T {
  const values = record as Record<string, unknown>
  for (const key in values) values[key] = encode(values[key])
  return record
}

/** The session token that travels in the header `token` of every request to the platform server. */
export function getToken(): string {
  return encode(`${store.get('username').trim()}&${store.get('info').trim()}`)
}
