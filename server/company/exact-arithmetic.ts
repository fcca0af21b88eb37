import { quoteName } from '../core/quote-name'

/**
 * Binary arithmetic leaves traces: 0.1 + 0.2 is more than 0.3, and the half cent of 1.005 lies below a half. Databases keep an
 * amount of 100.00 as a whole number, and divide that by 3 to 33. What designers compute in SQL is compared, rounded and
 * divided as on paper.
 */

interface Statement {
  words: string[]
  /** The words between two places as the designer has written them. */
  written(start: number, end: number): string
  /** The next of the wanted words in a direction, past whatever stands in brackets. */
  next(at: number, step: 1 | -1, ...wanted: RegExp[]): number
  /** Whether the words between two places give a computed amount, or a text that is written there. */
  isAmount(start: number, end: number): boolean
  isText(start: number, end: number): boolean
  hasDecimals(start: number, end: number): boolean
  /** Whether the value at a place is a text or stands for several: every number lies below an end that was left blank. */
  isNoNumber?: ((place: number) => boolean) | undefined
  /** In data jobs, what people have written into sheets. */
  sheets?: Sheets | undefined
}

type Test = (start: number, end: number) => boolean

type Span = readonly [start: number, end: number]

export interface Sheets {
  /** Whether something else comes in place of a word. */
  isRewritten(place: number): boolean
  /** Whether the rows of two sides are different ones, and whether one side may lack the other's row before. */
  areOfOthers(one: Span, other: Span): boolean
  isOfOtherRow(one: Span, other: Span): boolean
  /** Whether an expression may lack its row. */
  mayMiss(expression: Span): boolean
  /** Ledgers leave one side of each line blank, which counts as 0. */
  isNumber: Test
  /** Whether an expression gives a day. */
  isDay: Test
  /** Whether a text is given that a number beside it makes one, as in "strftime('%m', day) = 3", and whether a parameter is one. */
  areFigures: Test
  isPartOfDay(place: number): boolean
}

/** What differs by less is equal. */
const trace = '0.0000005'
/** How the difference of both sides tells whether they compare like that. */
const differences: Record<string, [before: string, after: string]> = {
  '=': ['abs((', `)) < ${trace}`],
  '==': ['abs((', `)) < ${trace}`],
  '<>': ['abs((', `)) > ${trace}`],
  '!=': ['abs((', `)) > ${trace}`],
  '<': ['(', `) < -${trace}`],
  '<=': ['(', `) < ${trace}`],
  '>': ['(', `) > ${trace}`],
  '>=': ['(', `) > -${trace}`],
}

const isComparison = (word: string) => word === 'between' || Object.hasOwn(differences, word)
const before =
  /^([(,;]|case|not|[<>=!]?=|<>?|>|between|in|like|is|select|distinct|from|where|on|having|and|or|when|then|else|by)$/
const behind =
  /^([),;]|end|as|[<>=!]?=|<>?|>|between|in|like|is|from|join|where|on|having|and|or|when|then|else|group|order|limit|union|except|intersect|window|not)$/
const endOfColumn = /^([),;]|distinct|from|where|group|having|window|order|limit|union|except|intersect)$/
const sum = /^([-+]|\|\|)$/
/** Functions to which a trace is something. */
const wholeOrNothing = /^(ceil|ceiling|floor|iif|integer|sign)\(\)$/
/** A format for one amount, as in "printf('%.2f 元', total)". */
const amountFormat = /^'[^%]*%,?\.\d+f[^%]*'$/
/** Of these, also of whole numbers, people want shares. */
const total = /^(sum|count|total)\(\)$/
const operand = /[\p{L}\p{N}_"`\])}'?]$/u
const name = /^[\p{L}_"`[][^(]*$/u

/** Makes the pieces of a statement compute as on paper. */
export function exactArithmetic({
  words,
  written,
  next,
  isAmount,
  isText,
  hasDecimals,
  isNoNumber,
  sheets,
}: Statement) {
  const word = (at: number) => words[at] ?? ';'

  /** Where an expression ends: a second name in a row is its own, or begins what follows, as "left join" does. */
  function endOf(start: number, end: number): number {
    const isSecond = (last: string, each: string) =>
      each !== 'end' &&
      name.test(each) &&
      operand.test(last) &&
      !/^(over|is|not|and|or|like|glob|collate)$/.test(last)
    while (end - start > 1 && isSecond(word(end - 2), word(end - 1))) end--
    return end
  }

  /** As in "(code, total) = (select …)". */
  const isRow = (start: number) => word(start) === '(' && word(next(start, 1, /^([),]|from)$/)) === ','

  /** Columns that are called like what computes them, and so keep that name. Those with a value in it stay as they are. */
  const nameless: [start: number, end: number, name: string][] = []
  const untouched = new Set<number>()
  words.forEach((each, at) => {
    if (each !== 'select') return
    for (let start = at; /^(select|distinct|,)$/.test(word(start));) {
      let end = next(start, 1, endOfColumn)
      // As in "a is distinct from b".
      while (/^(is|not)$/.test(word(end - 1))) end = next(end + 1, 1, endOfColumn)
      if (end > start + 2 && word(end - 2) !== 'as' && endOf(start + 1, end) === end) {
        const name = written(start + 1, end)
        if (!/[?:@{]/.test(name)) nameless.push([start + 1, end, name])
        else for (let place = start + 1; place < end; place++) untouched.add(place)
      }
      start = end
    }
  })

  const openings = new Map<number, string>()
  const instead = new Map<number, string>()
  const endings = new Map<number, string>()
  function wrap(start: number, end: number, opening: string, ending: string): void {
    openings.set(start, opening + (openings.get(start) ?? ''))
    endings.set(end - 1, (endings.get(end - 1) ?? '') + ending)
  }

  /** What a function rounds, or tells from nothing or from the next whole number. */
  function makeArgument(call: string, at: number): void {
    const isPrinted = /^(format|printf)\(\)$/.test(call) && amountFormat.test(word(at + 2))
    const open = isPrinted ? at + 3 : at + 1
    const end = next(open, 1, /^([),]|as)$/)
    if (end === open + 1) return
    if (isPrinted || call === 'round()') {
      endings.set(open, '(')
      openings.set(end, ') * 1.0000000000000004')
    } else if (wholeOrNothing.test(call) && isAmount(open + 1, end) && hasDecimals(open + 1, end)) {
      endings.set(open, 'round(')
      openings.set(end, ', 6) ')
    }
  }

  const fill = (start: number, end: number) => wrap(start, end, 'ifnull(', ', 0)')

  /** A sum of blanks is 0, and so is the greater of two; but a blank alone is no least amount. */
  function fillArguments(call: string, at: number, { isNumber, mayMiss }: Sheets): void {
    const ends = [at + 1]
    do ends.push(next(ends.at(-1) ?? at, 1, /^[),;]$/))
    while (word(ends.at(-1) ?? at) === ',')
    // Behind a join a sum may have no rows at all, and is nothing then.
    if (call === 'sum()' ? mayMiss([at + 2, ends[1] ?? at]) : ends.length < 3) return
    for (const [place, end] of ends.slice(1).entries()) {
      const start = (ends[place] ?? at) + 1
      if (word(start) !== 'distinct' && isNumber(start, end)) fill(start, end)
    }
  }

  /** Has blanks count as 0 beside an operator, and texts of figures as numbers. */
  function fillSides(sign: string, at: number, sheets: Sheets): void {
    const isSum = sum.test(sign)
    const start = next(at, -1, before, ...(isSum ? [sum] : [])) + 1
    const end = endOf(at + 1, next(at, 1, behind, ...(isSum ? [sum] : [])))
    const sides = [
      [start, at],
      [at + 1, end],
    ] as const
    if (start === at || isRow(start) || word(start - 1) === 'between') return
    const areDigits = ([start, end]: Span) =>
      words
        .slice(start, end)
        .every((each, place) => /^([-(),]|\d.*)$/.test(each) || sheets.isPartOfDay(start + place))
    for (const side of isSum ? [] : sides)
      if (sides.every((other) => other === side || areDigits(other)) && sheets.areFigures(...side))
        wrap(...side, 'cast(', ' as numeric)')
    if (/^(in|between|==?)$/.test(sign)) return
    const numbers = sides.filter((side) => sheets.isNumber(...side))
    const isUnequal = /^(<>|!=)$/.test(sign)
    // An invoice without payments is not paid in part, and a customer without a limit is not beyond it.
    if (!isSum && !isUnequal && (numbers.length < 2 || sheets.areOfOthers(...sides))) return
    const isOfOtherRow = (side: Span) =>
      sides.some((other) => other !== side && sheets.isOfOtherRow(side, other))
    for (const side of numbers) if (!isOfOtherRow(side)) fill(...side)
  }

  /** Where sums end that go on, with where they begin and whether they give a day so far. */
  const begun = new Map<number, { start: number; isDay: boolean }>()

  /** Databases add to the year of a day, and subtract years alone. */
  function countDays(at: number, { isDay }: Sheets): void {
    const first = next(at, -1, before, sum) + 1
    const left = begun.get(at) ?? { start: first, isDay: isDay(first, at) }
    const { start } = left
    const end = endOf(at + 1, next(at, 1, behind, sum))
    const isDifference = left.isDay && isDay(at + 1, end)
    begun.set(end, { start, isDay: left.isDay && !isDifference })
    if (!left.isDay) return
    if (!isDifference) {
      wrap(start, end, 'date(', ") || ' days')")
      instead.set(at, `, ${word(at)}(`)
    } else if (word(at) === '-') {
      wrap(start, at, 'julianday(', ')')
      wrap(at + 1, end, 'julianday(', ')')
    }
  }

  if (sheets) {
    const sums: number[] = []
    for (const [at, each] of words.entries()) {
      if (/^(max|min|sum)\(\)$/.test(each)) fillArguments(each, at, sheets)
      const isSum = /^[-+]$/.test(each) && operand.test(word(at - 1))
      const isCompared = /^(in|between|==?)$/.test(each) || Object.hasOwn(differences, each)
      if (!(isSum || isCompared) || sheets.isRewritten(at)) continue
      fillSides(each, at, sheets)
      if (isSum) sums.push(at)
    }
    for (const at of sums) countDays(at, sheets)
  }

  /** The second halves of "between a and b". */
  const ends = new Set<number>()
  words.forEach((each, at) => {
    if (untouched.has(at)) return
    if (each.endsWith('()')) makeArgument(each, at)
    if (each === '/') {
      const [start, end] = [next(at, -1, before, sum) + 1, next(at, 1, behind, sum, /^[*/%]$/)]
      // Stored pages count on the whole shares that databases give of whole numbers.
      const isShare =
        sheets && words.slice(start, end).some((each) => total.test(each)) && !/^\d+$/.test(word(end - 1))
      if (isShare || hasDecimals(start, end)) instead.set(at, '* 1.0 /')
    }
    if (!isComparison(each) || ends.has(at)) return
    const start = next(at, -1, before) + 1
    const middle = each === 'between' ? next(at, 1, /^<=$/) : at
    ends.add(middle)
    const end = endOf(middle + 1, next(middle, 1, behind))
    // In "a = b = 1" the first comparison is compared itself.
    if ([start - 1, end].some((place) => isComparison(word(place)))) return
    const sides = [
      [start, at],
      [at + 1, middle],
      [middle + 1, end],
    ] as const
    if (sides.some(([first, last]) => last === first + 1 && isNoNumber?.(first))) return
    if (sides.some((side) => isRow(side[0]) || isText(...side)) || !sides.some((side) => isAmount(...side)))
      return
    if (each === 'between') {
      wrap(at + 1, middle, '(', `) - ${trace}`)
      wrap(middle + 1, end, '(', `) + ${trace}`)
      return
    }
    // By a single equality a join finds its rows in a moment.
    if (/^==?$/.test(each) && word(start - 1) === 'on' && word(end) !== 'and') return
    const [opening = '', ending = ''] = differences[each] ?? []
    wrap(start, end, opening, ending)
    instead.set(at, ') - (')
  })
  for (const [start, end, name] of nameless) {
    const isChanged = words
      .slice(start, end)
      .some(
        (_, at) =>
          sheets?.isRewritten(start + at) ||
          [openings, instead, endings].some((made) => made.has(start + at)),
      )
    if (isChanged) endings.set(end - 1, `${endings.get(end - 1) ?? ''} as ${quoteName(name)}`)
  }
  return (place: number, piece: string): string =>
    (openings.get(place) ?? '') + (instead.get(place) ?? piece) + (endings.get(place) ?? '')
}
