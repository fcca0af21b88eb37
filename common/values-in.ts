/** What can be chosen for a field, as it is stored. */
export interface KnownCodes {
  has(code: string): boolean
  /** Those that hold commas themselves, the longest first. */
  withCommas: readonly string[]
}

export function knownCodes(codes: Iterable<unknown>): KnownCodes {
  const known = new Set(Array.from(codes, String))
  const withCommas = [...known].filter((code) => code.includes(','))
  return {
    has: (code) => known.has(code),
    withCommas: withCommas.sort((one, other) => other.length - one.length),
  }
}

const noCodes = knownCodes([])
const separator = /,(?! )/

/** The values of a field that holds several, joined by commas. The comma in "Acme, Inc." belongs to the name. */
export function valuesIn(text: string, { withCommas } = noCodes): string[] {
  if (!withCommas.length) return text.split(separator)
  const values: string[] = []
  for (let at = 0; at <= text.length; at += (values.at(-1) ?? '').length + 1) {
    const rest = text.slice(at)
    const code = withCommas.find((one) => rest === one || rest.startsWith(`${one},`))
    values.push(code ?? rest.split(separator, 1)[0] ?? '')
  }
  return values
}

/** The text that `valuesIn` reads them from again. Where "a,b" can be chosen itself, a and b stand the other way round. */
export function joinedValues(values: readonly unknown[], codes = noCodes): string {
  const texts = values.map((value) => String(value ?? ''))
  const isRead = (order: string[]) => valuesIn(order.join(), codes).every((value, at) => value === order[at])
  return (isRead(texts) ? texts : [...texts].reverse()).join()
}

/**
 * The codes that a value holds. A text of the user's own may stand among them; any other text may hold commas itself, and
 * so may one in a field for a single choice. Searches in lists go by the same rule, in SQL.
 */
export function codesIn(text: string, codes: KnownCodes, isSeveral = true): string[] {
  const values = !isSeveral || codes.has(text) ? [text] : valuesIn(text, codes).filter(Boolean)
  return values.some(codes.has) ? values : [text]
}

/** Few codes have more commas of their own. */
const mostPieces = 4

/** The texts between commas that may be codes, where nobody has asked yet what can be chosen. */
export function possibleCodes(text: string): string[] {
  const pieces = text.split(',')
  const lengths = Array.from({ length: mostPieces }, (_, place) => place + 1)
  return [text, ...pieces.flatMap((_, at) => lengths.map((length) => pieces.slice(at, at + length).join()))]
}

/** One way through a tree, or several, as texts. Other programs write texts of their own, and people begin some with a bracket. */
export function pathTexts(text: string): string[] | undefined {
  if (!/^\[\[?"/.test(text)) return undefined
  try {
    const stored: unknown = JSON.parse(text)
    if (!Array.isArray(stored)) return undefined
    const paths = (stored.some(Array.isArray) ? stored : [stored]) as unknown[]
    return paths.map((path) => [path].flat().join(' / ')).filter(Boolean)
  } catch {
    return undefined
  }
}
