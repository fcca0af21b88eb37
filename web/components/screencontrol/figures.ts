import { textOf } from '@/lib/format/text'

/** A value as it is shown: what a sum leaves in its last binary places is nobody's figure. */
export const figureText = (value: unknown) =>
  textOf(typeof value === 'number' ? Number(value.toPrecision(15)) : value)

/** About how wide a text is, in parts of its font's size. */
export const textWidth = (text: string) => [...text].reduce((sum, character) => sum + partOf(character), 0.1)

function partOf(character: string): number {
  if (/[., ]/.test(character)) return 0.28
  return character < '\u0100' ? 0.57 : 1
}
