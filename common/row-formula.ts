/** Gives the value of a field by its name. */
type ValueOf = (field: string) => unknown

/** What a formula makes of a row; undefined when a value that it needs is no number. */
export type RowFormula = (valueOf: ValueOf) => unknown

/**
 * Reads a formula of a grid, "{price}*{count}", as far as it is arithmetic: with numbers, texts, comparisons, "a ? b : c"
 * and the functions of `Math`. Pages run formulas as scripts; who may run no script works these out to the same result.
 * Undefined for all others.
 */
export function readFormula(formula: string): RowFormula | undefined {
  try {
    const evaluate = parse(tokensOf(formula))
    return (valueOf) => {
      try {
        return evaluate(valueOf)
      } catch (error) {
        if (error instanceof NoNumber) return undefined
        throw error
      }
    }
  } catch (error) {
    if (error instanceof SyntaxError) return undefined
    throw error
  }
}

class NoNumber extends Error {}

const token =
  /\s*(?:(?<number>\d+(?:\.\d*)?|\.\d+)|(?<quote>['"]?)\{(?<field>[^{}\s;]+)\}\k<quote>|(?<text>'[^'\\\n]*'|"[^"\\\n]*")|(?<name>[\w$.]+)|(?<sign>[=!]==?|[<>]=?|&&|\|\||\?\?|[-+*/%!?:(),]))\s*/y

/** Each nested bracket takes its share of the stack. */
const mostTokens = 1000

type Token = Partial<Record<'number' | 'quote' | 'field' | 'text' | 'name' | 'sign', string>>

function tokensOf(formula: string): Token[] {
  const found: Token[] = []
  token.lastIndex = 0
  for (let at = 0; at < formula.length; at = token.lastIndex) {
    const groups = token.exec(formula)?.groups
    if (!groups || found.push(groups) > mostTokens) throw new SyntaxError(formula)
  }
  return found
}

type Evaluate = (valueOf: ValueOf) => unknown

/** By how closely they bind. The values may be texts as well, with which they do the same as in a script. */
const operators: Record<string, readonly [level: number, run: (left: number, right: number) => unknown]> = {
  // eslint-disable-next-line eqeqeq -- It is the designer's comparison.
  '==': [3, (left, right) => left == right],
  // eslint-disable-next-line eqeqeq
  '!=': [3, (left, right) => left != right],
  '===': [3, (left, right) => left === right],
  '!==': [3, (left, right) => left !== right],
  '<': [4, (left, right) => left < right],
  '>': [4, (left, right) => left > right],
  '<=': [4, (left, right) => left <= right],
  '>=': [4, (left, right) => left >= right],
  '+': [5, (left, right) => left + right],
  '-': [5, (left, right) => left - right],
  '*': [6, (left, right) => left * right],
  '/': [6, (left, right) => left / right],
  '%': [6, (left, right) => left % right],
}

/** These look at their second value only when the first one leaves it open. */
const shortcuts: Record<string, readonly [level: number, isOpen: (left: unknown) => boolean]> = {
  '||': [1, (left) => !left],
  '??': [1, (left) => left === undefined || left === null],
  '&&': [2, Boolean],
}

const signs: Record<string, (value: number) => unknown> = {
  '-': (value) => -value,
  '+': (value) => +value,
  '!': (value) => !value,
}

const functions = new Map<string, (...values: number[]) => number>([
  ['Number', Number],
  ...(['abs', 'ceil', 'floor', 'max', 'min', 'pow', 'round', 'sqrt', 'trunc'] as const).map(
    (name) => [`Math.${name}`, Math[name] as (...values: number[]) => number] as const,
  ),
])

const constants = new Map<string, unknown>([
  ['true', true],
  ['false', false],
  ['null', null],
])

function parse(tokens: readonly Token[]): Evaluate {
  let at = 0

  function fail(): never {
    throw new SyntaxError('This is no arithmetic')
  }

  const takes = (sign: string) => tokens[at]?.sign === sign && Boolean(++at)

  function whole(): Evaluate {
    const test = joined(1)
    if (!takes('?')) return test
    const yes = whole()
    if (!takes(':')) fail()
    const no = whole()
    return (row) => (test(row) ? yes(row) : no(row))
  }

  function joined(least: number): Evaluate {
    let left = single()
    for (;;) {
      const sign = tokens[at]?.sign ?? ''
      const [level, run] = operators[sign] ?? []
      const [shortLevel, isOpen] = shortcuts[sign] ?? []
      const binds = level ?? shortLevel ?? 0
      if (binds < least) return left
      at++
      const [first, second] = [left, joined(binds + 1)]
      left = run
        ? (row) => run(first(row) as number, second(row) as number)
        : (row) => {
            const value = first(row)
            return isOpen?.(value) ? second(row) : value
          }
    }
  }

  function single(): Evaluate {
    const { number, quote, field, text, name = '', sign = '' } = tokens[at++] ?? fail()
    if (number !== undefined) return () => Number(number)
    if (field !== undefined) return quote ? (row) => String(row(field) ?? '') : (row) => asOperand(row(field))
    if (text !== undefined) return () => text.slice(1, -1)
    const prefix = signs[sign]
    if (prefix) {
      const value = single()
      return (row) => prefix(value(row) as number)
    }
    if (sign === '(') {
      const inner = whole()
      return takes(')') ? inner : fail()
    }
    if (constants.has(name)) return () => constants.get(name)
    const run = functions.get(name)
    return run && takes('(') ? called(run) : fail()
  }

  function called(run: (...values: number[]) => number): Evaluate {
    const values: Evaluate[] = []
    do values.push(whole())
    while (takes(','))
    return takes(')') ? (row) => run(...values.map((value) => value(row) as number)) : fail()
  }

  const evaluate = whole()
  return at === tokens.length ? evaluate : fail()
}

/** A text stands for its number, and nothing else for one. */
function asOperand(value: unknown): unknown {
  if (value === null || ['undefined', 'boolean', 'number'].includes(typeof value)) return value
  const number = typeof value === 'string' && value.trim() ? Number(value) : NaN
  if (Number.isNaN(number)) throw new NoNumber()
  return number
}
