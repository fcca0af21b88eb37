import type { Sheet } from '@common/read-workbook'
import type { SheetHead } from '@common/sheet'

export type { Sheet }

export const unreadable = '文件类型不正确'

/** Reads an .xlsx file. */
export async function readWorkbook(file: Blob): Promise<Sheet[]> {
  const reader = await import('@common/read-workbook')
  try {
    return reader.readWorkbook(new Uint8Array(await file.arrayBuffer()))
  } catch (error) {
    throw new Error(unreadable, { cause: error })
  }
}

/** Makes an .xlsx file whose sheets hold titles to fill rows in below. */
export async function writeTitles(first: SheetHead, others: readonly SheetHead[]): Promise<Blob> {
  const { sheetFileType, writeSheet } = await import('@common/sheet')
  const pieces: Uint8Array<ArrayBuffer>[] = []
  writeSheet(first, (bytes) => pieces.push(new Uint8Array(bytes)), others).finish()
  return new Blob(pieces, { type: sheetFileType })
}

/** Excel allows no longer sheet names, nor these signs in them; two sheets never share one. */
export function sheetNames(titles: readonly string[]): string[] {
  const used = new Set<string>()
  return titles.map((title) => {
    const plain =
      title
        .replace(/[\\/?*[\]:]/g, ' ')
        .replace(/^'|'$/g, ' ')
        .trim() || 'Sheet'
    let name = plain.slice(0, 31)
    for (let count = 2; used.has(name.toLowerCase()); count++) name = `${plain.slice(0, 27)} ${count}`
    used.add(name.toLowerCase())
    return name
  })
}
