import { gb2312 } from './table'

/** Characters that GB2312 lacks are written as their own number, in one byte or two. */
export function gb2312Bytes(text: string): Uint8Array {
  const { codes } = gb2312()
  const bytes: number[] = []
  for (let at = 0; at < text.length; at++) {
    const unit = text.charCodeAt(at)
    const code = unit > 127 ? (codes.get(unit) ?? unit) : unit
    if (code > 255) bytes.push(code >> 8)
    bytes.push(code & 255)
  }
  return Uint8Array.from(bytes)
}

/** The text's GB2312 bytes as Base64. */
export function encode64gb2312(text: string): string {
  return btoa(Array.from(gb2312Bytes(text), (byte) => String.fromCharCode(byte)).join(''))
}

const base64 = /^([A-Za-z0-9+/]{2}[A-Za-z0-9+/=]{2})*$/

/** The text behind what `encode64gb2312` gives, or behind several of these in a row; empty when that is no Base64. */
export function decode64gb2312(text: string): string {
  if (!base64.test(text)) return ''
  const { characters } = gb2312()
  const bytes = (text.match(/.{4}/g) ?? []).flatMap(bytesOf)
  let decoded = ''
  for (let at = 0; at < bytes.length; at++) {
    const byte = bytes[at] ?? 0
    const next = byte > 127 ? bytes[++at] : undefined
    const code = next === undefined ? (byte > 127 ? 0 : byte) : byte * 256 + next
    decoded += String.fromCharCode(characters.get(code) ?? code)
  }
  return decoded
}

function bytesOf(group: string): number[] {
  const bytes = Array.from(atob(group.replaceAll('=', 'A')), (character) => character.charCodeAt(0))
  return bytes.filter((_, place) => group[place + 1] !== '=')
}
