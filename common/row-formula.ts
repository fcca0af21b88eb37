import type { AnyNode } from 'acorn'
import { parseScript } from './script-nodes'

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
    const evaluate = parse(withFields(formula))
    return (valueOf) => {
      try {
        return evaluate(valueOf)
      } catch (error) {
        if (error instanceof NoNumber) return undefined
        throw error
      }
    }
  } catch (error) {
    // Brackets may be nested too deeply.
    if (error instanceof SyntaxError || error instanceof RangeError) return undefined
    throw error
  }
}

class NoNumber extends Error {}

/** A field, which may stand in quotes, or another text. */
const fieldOrText = /(['"]?)\{([^{}\s;]+)\}\1|'[^'\\\n]*'|"[^"\\\n]*"/g

/** The formula as a script, in which fields are calls. */
const withFields = (formula: string): string =>
  formula.replace(fieldOrText, (text, quote: string, field?: string) =>
    field === undefined ? text : `${quote ? '$text' : '$value'}(${JSON.stringify(field)})`,
  )

const fields = new Map<string, (value: unknown) => unknown>([
  ['$text', (value) => String(value ?? '')],
  ['$value', asOperand],
])

/** The values may be texts as well, with which these do the same as in a script. */
const operators: Partial<Record<string, (left: number, right: number) => unknown>> = {
  // eslint-disable-next-line eqeqeq -- It is the designer's comparison.
  '==': (left, right) => left == right,
  // eslint-disable-next-line eqeqeq
  '!=': (left, right) => left != right,
  '===': (left, right) => left === right,
  '!==': (left, right) => left !== right,
  '<': (left, right) => left < right,
  '>': (left, right) => left > right,
  '<=': (left, right) => left <= right,
  '>=': (left, right) => left >= right,
  '+': (left, right) => left + right,
  '-': (left, right) => left - right,
  '*': (left, right) => left * right,
  '/': (left, right) => left / right,
  '%': (left, right) => left % right,
}

const signs: Partial<Record<string, (value: number) => unknown>> = {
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

/** Each takes its share of the stack. */
const mostParts = 1000

function parse(script: string): RowFormula {
  let parts = 0

  function read(node: AnyNode | undefined): RowFormula {
    if (++parts > mostParts) throw new SyntaxError('This is too long')
    switch (node?.type) {
      case 'ExpressionStatement':
        return read(node.expression)
      case 'Literal':
        if (!node.regex && !node.bigint) return () => node.value
        break
      case 'ConditionalExpression': {
        const [test, yes, no] = [read(node.test), read(node.consequent), read(node.alternate)]
        return (row) => (test(row) ? yes(row) : no(row))
      }
      case 'LogicalExpression': {
        const [left, right] = [read(node.left), read(node.right)]
        if (node.operator === '&&') return (row) => left(row) && right(row)
        return node.operator === '||' ? (row) => left(row) || right(row) : (row) => left(row) ?? right(row)
      }
      case 'BinaryExpression': {
        const run = operators[node.operator]
        const [left, right] = [read(node.left), read(node.right)]
        if (run) return (row) => run(left(row) as number, right(row) as number)
        break
      }
      case 'UnaryExpression': {
        const run = signs[node.operator]
        const value = read(node.argument)
        if (run) return (row) => run(value(row) as number)
        break
      }
      case 'CallExpression': {
        const name = script.slice(node.callee.start, node.callee.end)
        const [run, valueIn] = [functions.get(name), fields.get(name)]
        const values = node.arguments.map(read)
        if (run) return (row) => run(...values.map((value) => value(row) as number))
        if (valueIn) return (row) => valueIn(row(String(values[0]?.(row))))
      }
    }
    throw new SyntaxError('This is no arithmetic')
  }

  const [formula, ...others] = parseScript(script).body
  return read(others.length ? undefined : formula)
}

/** A text stands for its number, and nothing else for one. */
function asOperand(value: unknown): unknown {
  if (value === null || ['undefined', 'boolean', 'number'].includes(typeof value)) return value
  const number = typeof value === 'string' && value.trim() ? Number(value) : NaN
  if (Number.isNaN(number)) throw new NoNumber()
  return number
}
