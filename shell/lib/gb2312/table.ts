/** The characters of GB 2312-80 with their codes, both ways. */
export interface Gb2312 {
  codes: Map<number, number>
  characters: Map<number, number>
}

let table: Gb2312 | undefined

/** Built at the first use, from the larger set that every browser knows. */
export function gb2312(): Gb2312 {
  table ??= build()
  return table
}

/** Codes that the larger set added within the rows of this one. */
const added = [
  [0xa2a1, 0xa2b0],
  [0xa2e3, 0xa2e3],
  [0xa6d9, 0xa6f5],
  [0xa8bb, 0xa8c4],
] as const

const isAdded = (code: number) => added.some(([first, last]) => code >= first && code <= last)
const isPrivate = (point: number) => point >= 0xe000 && point <= 0xf8ff

function build(): Gb2312 {
  const codes = new Map<number, number>()
  const characters = new Map<number, number>()
  const decoder = new TextDecoder('gbk')
  for (let row = 0xa1; row <= 0xf7; row++) {
    if (row > 0xa9 && row < 0xb0) continue
    for (let cell = 0xa1; cell <= 0xfe; cell++) {
      const code = row * 256 + cell
      const point = decoder.decode(Uint8Array.of(row, cell)).charCodeAt(0)
      if (isAdded(code) || isPrivate(point) || point === 0xfffd) continue
      codes.set(point, code)
      characters.set(code, point)
    }
  }
  return { codes, characters }
}
