/** Reads a text file, also as older Chinese programs write it. Other files give nothing. */
export function readPlainText(content: Uint8Array): string | undefined {
  const isWide = content[0] === 0xff && content[1] === 0xfe
  for (const encoding of isWide ? ['utf-16le'] : ['utf-8', 'gb18030']) {
    try {
      const text = new TextDecoder(encoding, { fatal: true }).decode(content)
      // A PDF file may consist of letters alone.
      return /^%PDF-|\0/.test(text) ? undefined : text
    } catch {
      // The next encoding may fit.
    }
  }
  return undefined
}
