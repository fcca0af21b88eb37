/*
 * Turns the bytes of a file into lines: a zip with a Word text gives one for each paragraph, and
 * other content is tried as plain text and refused if that fails.
 */
import { unzipSync } from 'fflate'
import { readPlainText } from '../../common/plain-text'
import { refuse } from '../core/refusal'

const wordText = 'word/document.xml'
const largestText = 50 * 1024 * 1024
const entities = new Map(Object.entries({ amp: '&', lt: '<', gt: '>', quot: '"', apos: "'" }))

/** The paragraphs of a Word document, or the lines of a text. Other kinds can't be read here. */
export function readLines(content: Uint8Array): string[] {
  const xml = wordXml(content)
  // What follows the last closing tag is no paragraph, so the last piece is dropped.
  if (xml !== undefined) return xml.split('</w:p>').slice(0, -1).map(paragraphText)
  return readPlainText(content)?.split(/\r?\n/) ?? refuse('只能比对文本文件和 Word 文档(docx)')
}

function wordXml(content: Uint8Array): string | undefined {
  if (content[0] !== 0x50 || content[1] !== 0x4b) return undefined
  try {
    const files = unzipSync(content, {
      // A text declared too large isn't unpacked, and the file then counts as no Word document.
      filter: ({ name, originalSize }) => name === wordText && originalSize < largestText,
    })
    return files[wordText] && new TextDecoder().decode(files[wordText])
  } catch {
    return undefined
  }
}

function paragraphText(paragraph: string): string {
  return [...paragraph.matchAll(/<w:t(?:\s[^<>]*)?>([^<]*)<\/w:t>|<w:(tab|br)\b[^<>]*\/>/g)]
    .map(([, text, space]) => (space ? ' ' : (text ?? '')))
    .join('')
    .replace(/&(?:#(\d+)|#x([\da-f]+)|(\w+));/gi, (whole, decimal: string, hex: string, name: string) =>
      name ? (entities.get(name) ?? whole) : characterOf(decimal ? Number(decimal) : parseInt(hex, 16)),
    )
}

/**
 * `String.fromCodePoint` throws above 0x10ffff.
 */
const characterOf = (code: number) => String.fromCodePoint(code <= 0x10ffff ? code : 0xfffd)
