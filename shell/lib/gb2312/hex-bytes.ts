/** "1B 40 0A" as bytes, for printer commands that are no text. What is no hexadecimal number counts as 0. */
export function string2HexArrayBuffer(text: string): ArrayBuffer {
  const parts = text.split(' ').filter((part) => part.trim())
  return Uint8Array.from(parts, (part) => (/^[\da-f]+$/i.test(part) ? parseInt(part.slice(-2), 16) : 0))
    .buffer
}
