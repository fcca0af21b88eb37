/*
 * Turns the text of a condition into a tree in two passes. `readTokens` first splits the whole
 * text, closing with an `end` token; then the functions nested in `parseCondition` descend from
 * `or` over `and` and `not` to single comparisons, sharing one position and one depth. What can't
 * be read is thrown as a `ConditionFault` with its place. As splitting comes first, an unknown
 * character is reported even if the grammar is broken before it.
 */
import { Fault } from '../fault'
import { say, typed, type Words } from '../sentence'

export type Comparison = '=' | '!=' | '<' | '<=' | '>' | '>=' | 'like'

/** Constants are texts: the field's type says whether a number or a date is meant. */
export type Condition =
  | { kind: 'and' | 'or'; parts: Condition[] }
  | { kind: 'not'; part: Condition }
  | { kind: 'compare'; field: string; comparison: Comparison; value: string }
  | { kind: 'between'; field: string; from: string; to: string }
  | { kind: 'in'; field: string; values: string[] }
  | { kind: 'null'; field: string }
  /** No row at all. */
  | { kind: 'nothing' }

/** Says where a condition can't be read, and why. */
export class ConditionFault extends Fault {
  constructor(
    reason: Words,
    readonly text: string,
    /** Counted from 0. */
    readonly at: number,
  ) {
    // Up to 20 characters from the fault on. It is empty at the end of the text, where the message
    // quotes nothing.
    const near = text.slice(at, at + 20)
    super(
      near
        ? say`条件第 ${at + 1} 个字符“${typed(near)}”处有误：${reason}`
        : say`条件第 ${at + 1} 个字符处有误：${reason}`,
    )
  }
}

type TokenKind = 'constant' | 'number' | 'field' | 'word' | 'sign'

interface Token {
  kind: TokenKind | 'end'
  text: string
  at: number
}

/**
 * Tried in this order at the same place, and the first match wins: `N'x'` must be tried before the
 * word `N`, and `m.a` before the word `m`. The sticky flag keeps a pattern from skipping ahead to
 * a later match. Digits directly followed by a letter, as in `1st`, are no number.
 */
const patterns: [TokenKind, RegExp][] = [
  ['constant', /N?'((?:[^']|'')*)'/iy],
  ['number', /(-?\d+(?:\.\d+)?)(?![\p{L}\p{N}_.])/uy],
  ['field', /\{([^{}]+)\}/y],
  ['field', /m\.([\p{L}_][\p{L}\p{N}_$]*)/iuy],
  ['word', /([\p{L}_][\p{L}\p{N}_$]*)/uy],
  ['sign', /(<>|!=|<=|>=|[=<>(),])/y],
]

const signs = new Map<string, Comparison>(
  (['=', '!=', '<', '<=', '>', '>='] as const).map((sign) => [sign, sign]),
)
// Both spellings give one comparison, so whoever uses the tree meets just `!=`.
signs.set('<>', '!=')

/**
 * `false` is not among them, so a field may be called that: `false = '1'` is a comparison.
 */
const reserved = new Set(['and', 'or', 'not', 'like', 'between', 'in', 'is', 'null'])
/**
 * Bounds the recursion, so that a long run of brackets ends in a fault and not in a stack
 * overflow. The outermost group counts too, which leaves 99 nested brackets.
 */
const deepest = 100

/** A name that can stand behind "m." as it is. */
export const isWord = (name: string): boolean => /^[\p{L}_][\p{L}\p{N}_$]*$/u.test(name)

/** A name that can stand alone: conditions have no word like it. */
export const isPlainName = (name: string): boolean => isWord(name) && !reserved.has(name.toLowerCase())

/**
 * Reads a condition over the fields of a list, such as `m.ccity = N'…' and ({iprice} >= 5 or cname like '%…%')`.
 * It may begin with the connector that would join it to another one. An empty text gives nothing.
 */
export function parseCondition(text: string, mostTokens = Infinity): Condition | undefined {
  const tokens = readTokens(text, mostTokens)
  let position = 0
  let depth = 0

  const ahead = (): Token => tokens[position] as Token
  const next = (): Token => tokens[position++] as Token
  const fail = (reason: Words, token = ahead()): never => {
    throw new ConditionFault(reason, text, token.at)
  }
  // Hides the exported function of the same name: this one looks at the token ahead. A field in
  // braces has another kind, so `{in}` is not mistaken for the operator.
  const isWord = (word: string): boolean => ahead().kind === 'word' && ahead().text.toLowerCase() === word
  const isSign = (sign: string): boolean => ahead().kind === 'sign' && ahead().text === sign
  // Moves on by one token if the check made just before has succeeded.
  const took = (found: boolean): boolean => {
    if (found) position++
    return found
  }
  const expect = (found: boolean, wanted: string): void => {
    if (!took(found)) fail(say`缺少 ${wanted}`)
  }

  function chain(word: 'and' | 'or', part: () => Condition): Condition {
    // A single part is returned as it is, so `and` and `or` have at least two parts here.
    const parts = [part()]
    while (took(isWord(word))) parts.push(part())
    return parts.length > 1 ? { kind: word, parts } : (parts[0] as Condition)
  }

  function group(): Condition {
    if (++depth > deepest) fail(say`括号太多`)
    // Drops one leading connector, also behind an opening bracket. A second one fails as a missing
    // field name.
    if (!took(isWord('and'))) took(isWord('or'))
    // `and` binds closer: `a = 1 or b = 2 and c = 3` becomes an `or` of the first comparison and
    // an `and` of the others.
    const found = chain('or', () => chain('and', term))
    depth--
    return found
  }

  function term(): Condition {
    let negated = false
    // Pairs cancel out: `not not a = 1` is read as `a = 1`. What remains applies to the next
    // comparison or bracket, not to the whole chain.
    while (took(isWord('not'))) negated = !negated
    const part = took(isSign('(')) ? bracket() : comparison()
    return negated ? { kind: 'not', part } : part
  }

  function bracket(): Condition {
    const found = group()
    expect(isSign(')'), ')')
    return found
  }

  function comparison(): Condition {
    const token = next()
    const isField =
      token.kind === 'field' || (token.kind === 'word' && !reserved.has(token.text.toLowerCase()))
    // The token is handed over because the position is already behind it, and behind the `end`
    // token there is none to point at.
    if (!isField) fail(say`这里应该是字段名`, token)
    const field = token.text.trim()
    if (took(isWord('is'))) {
      const negated = took(isWord('not'))
      expect(isWord('null'), 'null')
      return negated ? { kind: 'not', part: { kind: 'null', field } } : { kind: 'null', field }
    }
    if (took(isWord('not'))) {
      return { kind: 'not', part: test(field) ?? fail(say`这里应该是 like、between 或 in`) }
    }
    // Brackets and commas are signs without a comparison, so `lower(a)` falls through to the fault
    // below.
    const sign = ahead().kind === 'sign' ? signs.get(ahead().text) : undefined
    if (sign) {
      position++
      return { kind: 'compare', field, comparison: sign, value: constant() }
    }
    const found = test(field)
    if (found) return found
    // Reached when no comparison follows, so the word stands alone. `{false}` is a field and fails
    // instead.
    if (token.kind === 'word' && token.text.toLowerCase() === 'false') return { kind: 'nothing' }
    return fail(say`这里应该是比较方式`)
  }

  // Gives undefined without having moved, so that the caller can still point at the token ahead.
  function test(field: string): Condition | undefined {
    if (took(isWord('like'))) return { kind: 'compare', field, comparison: 'like', value: constant() }
    if (took(isWord('between'))) {
      const from = constant()
      // Taken here, before `chain` can see it: in `a between 1 and 2 and b = 3` the second `and`
      // is the one that joins.
      expect(isWord('and'), 'and')
      return { kind: 'between', field, from, to: constant() }
    }
    if (!took(isWord('in'))) return undefined
    expect(isSign('('), '(')
    // At least one value is required, so `in ()` fails.
    const values = [constant()]
    while (took(isSign(','))) values.push(constant())
    expect(isSign(')'), ')')
    return { kind: 'in', field, values }
  }

  function constant(): string {
    const token = next()
    return token.kind === 'constant' || token.kind === 'number'
      ? token.text
      : fail(say`这里应该是数字或带引号的值`, token)
  }

  if (ahead().kind === 'end') return undefined
  const found = group()
  // Catches what `group` leaves over, such as the bracket in `a = 1) or (b = 1`.
  if (ahead().kind !== 'end') fail(say`这里应该是 and 或 or`)
  return found
}

function readTokens(text: string, mostTokens: number): Token[] {
  const tokens: Token[] = []
  const blanks = /\s*/y
  for (let at = 0; ;) {
    blanks.lastIndex = at
    at += blanks.exec(text)?.[0].length ?? 0
    if (at >= text.length) return [...tokens, { kind: 'end', text: '', at }]
    // Exactly `mostTokens` tokens still pass, and the closing `end` is not counted.
    if (tokens.length >= mostTokens) throw new ConditionFault(say`条件太长`, text, at)
    const start = at
    for (const [kind, pattern] of patterns) {
      pattern.lastIndex = start
      const found = pattern.exec(text)
      if (!found) continue
      const content = found[1] ?? ''
      tokens.push({ kind, text: kind === 'constant' ? content.replaceAll("''", "'") : content, at: start })
      at = pattern.lastIndex
      break
    }
    // Each pattern takes at least one character, so an unmoved position means that none has
    // matched.
    if (at === start) {
      throw new ConditionFault(text[at] === "'" ? say`引号没有结束` : say`无法识别的字符`, text, at)
    }
  }
}
