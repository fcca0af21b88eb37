import { shownNumber } from '@/lib/format/numbers'
import { textOf } from '@/lib/format/text'

export const figureText = (value: unknown) => textOf(shownNumber(value))

/** About how wide a text is, in parts of its font's size. */
export const textWidth = (text: string) => [...text].reduce((sum, character) => sum + partOf(character), 0.1)

function partOf(character: string): number {
  if (/[., ]/.test(character)) return 0.28
  return character < '\u0100' ? 0.57 : 1
}
