/**
 * Binary arithmetic leaves traces: 0.1 + 0.2 is more than 0.3, and the half cent of 1.005 lies below a half. What designers
 * compute in SQL is compared and rounded as on paper.
 */

interface Statement {
  words: string[]
  partners: Map<number, number>
  /** The next of the wanted words in a direction, past whatever stands in brackets. */
  next(at: number, step: 1 | -1, ...wanted: RegExp[]): number
  /** Whether the words between two places give a computed amount, or a text that is written there. */
  isAmount(start: number, end: number): boolean
  isText(start: number, end: number): boolean
}

const compared = /^([<>]=?|<>|!=|==?|between)$/
const before =
  /^([(,;]|case|not|<>|!=|==?|[<>]=?|between|in|like|is|select|distinct|from|where|on|having|and|or|when|then|else|by)$/
const behind =
  /^([),;]|end|as|<>|!=|==?|[<>]=?|between|in|like|is|from|join|where|on|having|and|or|when|then|else|group|order|limit|union|except|intersect|window|not)$/
/** Two words in a row: the second is a name for the first, or begins what follows, as "left join" does. */
const operand = /[\p{L}\p{N}_"`\])}']$/u
const name = /^[\p{L}_"`[][^(]*$/u

/** Whole numbers stay whole: a year that is kept as a text equals 2027, but not 2027.0. */
const rounded = ['+cast(round(', ", 6) || '' as numeric)"] as const

/** What stands before and behind the words at some places, so that a statement computes as on paper. */
export function exactArithmetic({ words, partners, next, isAmount, isText }: Statement) {
  const wraps = new Map<number, [end: number, before: string, after: string]>()
  const word = (at: number) => words[at] ?? ';'

  /** Where an expression ends, without the name that it gets. */
  function endOf(start: number, end: number): number {
    while (
      end - start > 1 &&
      word(end - 1) !== 'end' &&
      name.test(word(end - 1)) &&
      word(end - 2) !== 'over' &&
      operand.test(word(end - 2))
    )
      end--
    return end
  }

  /** As in "(code, total) = (select …)". */
  const isRow = (start: number) => word(start) === '(' && word(next(start, 1, /^([),]|from)$/)) === ','

  /** Columns without a name are called like what computes them, and so have to stay as they are. One that is compared needs none. */
  const nameless: [start: number, end: number][] = []
  words.forEach((each, at) => {
    const beside = word(at - 1) === '(' ? [at - 2, (partners.get(at - 1) ?? at) + 1] : []
    if (each !== 'select' || beside.some((place) => compared.test(word(place)))) return
    for (let start = at; /^(select|distinct|,)$/.test(word(start));) {
      const end = next(start, 1, /^([),;]|distinct|from|where|group|order|limit|union)$/)
      if (word(end - 2) !== 'as' && endOf(start + 1, end) === end) nameless.push([start, end])
      start = end
    }
  })

  words.forEach((each, at) => {
    if (each === 'round()') {
      const end = next(at + 1, 1, /^[),]$/)
      wraps.set(at + 2, [end, '(', ') * 1.0000000000000004'])
    }
    if (!compared.test(each)) return
    const start = next(at, -1, before) + 1
    const sides = [
      [start, at],
      [at + 1, endOf(at + 1, next(at, 1, behind))],
    ] as const
    if (sides.some((side) => isRow(side[0]) || isText(...side))) return
    for (const [start, end] of sides) if (isAmount(start, end)) wraps.set(start, [end, ...rounded])
  })

  const [openings, endings] = [new Map<number, string>(), new Map<number, string>()]
  const inner = [...wraps].sort(([one, [oneEnd]], [other, [otherEnd]]) => oneEnd - one - (otherEnd - other))
  for (const [start, [end, before, after]] of inner) {
    if (start >= end || nameless.some(([first, last]) => first < start && end <= last)) continue
    openings.set(start, before + (openings.get(start) ?? ''))
    endings.set(end - 1, (endings.get(end - 1) ?? '') + after)
  }
  return (place: number, piece: string): string =>
    (openings.get(place) ?? '') + piece + (endings.get(place) ?? '')
}
