/*
 * Turns a formula into SQL text with bound values. The script is parsed and its tree read from the
 * leaves up: literals and named fields become terms, and operators, functions and conditions join
 * these into larger ones. The type of each term decides how the next step converts it, so a term
 * with the wrong type is compared or added in the wrong way. A kind of node without a case, or a
 * case that breaks off, ends in a refusal that quotes the piece of script.
 */
import type { AnyNode, Program } from 'acorn'
import { parseScript } from '../../common/script-nodes'
import { say, typed } from '../../common/sentence'
import { isNumber, type ModelField } from '../company/model'
import { isDate } from '../company/where'
import type { Sql } from '../core/database'
import { readDay } from '../core/dates'
import { refuse } from '../core/operation'

export const tooComplex = '公式太长或嵌套太深，请减少互相引用的参数'

/** A part of an expression as SQL. What is missing is 0 or the empty text. */
interface Term extends Sql {
  type: ModelField['type']
  /** Whether it holds, where a 0 among texts would pass for one. */
  truth?: Term
}

/** In characters. Parameters name each other, so a few short ones could make an endless text. */
const longest = 50_000

/**
 * A template tag that joins terms into one of the given type. The brackets around every term keep
 * the order of the formula: (1 + 2) * 3 becomes (((1) + (2)) * (3)). Values are collected in the
 * order in which the terms stand in the template, as their placeholders do, so a term that is used
 * twice brings its values twice.
 */
const termOf =
  (type: Term['type']) =>
  ({ raw }: TemplateStringsArray, ...terms: Sql[]): Term => {
    const text = `(${String.raw({ raw }, ...terms.map((term) => term.text))})`
    // Checked at every step, because conditions built from "&&" and "||" repeat their left side
    // and a chain of them can double with each link.
    return text.length > longest
      ? refuse(tooComplex)
      : { type, text, values: terms.flatMap(({ values }) => values) }
  }
const number = termOf('number')
const text = termOf('text')

/** Of two dates the difference is in days. */
const asNumber = (term: Term): Term =>
  term.type === 'number' ? term : isDate(term) ? number`julianday(${term})` : number`cast(${term} as numeric)`
/** Without the traces of binary arithmetic. */
const exact = (term: Term): Term => (term.type === 'number' ? number`round(${term}, 8)` : term)
/**
 * Rounding gives 3.0 for a 3, which the format prints as "3"; 0.1 + 0.2 becomes "0.3".
 */
const asText = (term: Term): Term => (term.type === 'number' ? text`printf('%.15g', ${exact(term)})` : term)
/** Days are written "2026/6/1", too. */
const asDate = (term: Term): Term => ({
  ...term,
  values: term.values.map((value) => readDay(String(value)) ?? value),
})
const isTrue = (term: Term): Term =>
  term.truth ?? (term.type === 'number' ? exact(term) : number`${term} <> ''`)

/**
 * The type has to be known before the query runs, so branches of different types both become text:
 * x > 0 ? 1 : 'none' gives '1' or 'none'.
 */
function choose(condition: Term, yes: Term, no: Term): Term {
  if (yes.type === no.type) return termOf(yes.type)`iif(${isTrue(condition)}, ${yes}, ${no})`
  return text`iif(${isTrue(condition)}, ${asText(yes)}, ${asText(no)})`
}

type Join = (left: Term, right: Term) => Term

const compare =
  (join: Join): Join =>
  (left, right) => {
    // A date is compared as text, so the other side's bound values are first rewritten by readDay
    // where they can be read as days.
    if (isDate(left) || isDate(right)) return join(asDate(asText(left)), asDate(asText(right)))
    // Two texts are compared as texts, a text and a number as numbers: '10' > '9' doesn't hold,
    // but '10' > 9 does.
    const read = left.type === right.type ? exact : (term: Term) => exact(asNumber(term))
    return join(read(left), read(right))
  }
const isSame = compare((left, right) => number`${left} = ${right}`)
const isOther = compare((left, right) => number`${left} <> ${right}`)

/**
 * "+" adds two numbers and otherwise joins texts: 1 + 'a' gives '1a'. The factor 1.0 keeps SQLite
 * from dividing integers as such: 7 / 2 is 3.5. "&&" and "||" give one of their sides as in
 * JavaScript, and carry their truth apart from it.
 */
const operators: Partial<Record<string, Join>> = {
  '+': (left, right) =>
    left.type === 'number' && right.type === 'number'
      ? number`${left} + ${right}`
      : text`${asText(left)} || ${asText(right)}`,
  '-': (left, right) => number`${asNumber(left)} - ${asNumber(right)}`,
  '*': (left, right) => number`${asNumber(left)} * ${asNumber(right)}`,
  '/': (left, right) => number`${asNumber(left)} * 1.0 / ${asNumber(right)}`,
  '>': compare((left, right) => number`${left} > ${right}`),
  '>=': compare((left, right) => number`${left} >= ${right}`),
  '<': compare((left, right) => number`${left} < ${right}`),
  '<=': compare((left, right) => number`${left} <= ${right}`),
  '==': isSame,
  '===': isSame,
  '!=': isOther,
  '!==': isOther,
  '&&': (left, right) => ({
    ...choose(left, right, left),
    truth: number`${isTrue(left)} and ${isTrue(right)}`,
  }),
  '||': (left, right) => ({
    ...choose(left, left, right),
    truth: number`${isTrue(left)} or ${isTrue(right)}`,
  }),
}

/**
 * Found by the callee exactly as it is written. Rounding comes first, since (0.1 + 0.2) * 10 is
 * slightly above 3 and would otherwise be raised to 4.
 */
const functions: Partial<Record<string, (term: Term) => Term>> = {
  'Math.round': (term) => number`round(${exact(asNumber(term))})`,
  'Math.ceil': (term) => number`ceil(${exact(asNumber(term))})`,
  'Math.floor': (term) => number`floor(${exact(asNumber(term))})`,
  'Math.abs': (term) => number`abs(${asNumber(term)})`,
}

/** What an expression can name, such as "head.itotal". */
export type Named = ReadonlyMap<string, { field: Pick<ModelField, 'type'>; value: Sql }>

/** Reads what the formula editor writes; none of it is run. */
export function readExpression(script: string, named: Named): Term {
  const quoted = (node: AnyNode) => script.slice(node.start, node.end)
  function read(node: AnyNode): Term {
    switch (node.type) {
      case 'ExpressionStatement':
        return read(node.expression)
      case 'ReturnStatement':
        if (node.argument) return read(node.argument)
        break
      case 'ConditionalExpression':
        return choose(read(node.test), read(node.consequent), read(node.alternate))
      case 'Literal':
        if (typeof node.value === 'number') return number`${{ text: String(node.value), values: [] }}`
        // Bound, so that quotes in it can't end the SQL text, and so that a comparison with a date
        // can still rewrite it.
        if (typeof node.value === 'string') return text`${{ text: '?', values: [node.value] }}`
        break
      case 'UnaryExpression':
        // The brackets of the inner term matter: two minus signs side by side would begin an SQL
        // comment.
        if (node.operator === '-') return number`-${asNumber(read(node.argument))}`
        if (node.operator === '!') return number`not ${isTrue(read(node.argument))}`
        break
      case 'BinaryExpression':
      case 'LogicalExpression': {
        const join = operators[node.operator]
        if (join && node.left.type !== 'PrivateIdentifier') return join(read(node.left), read(node.right))
        break
      }
      case 'CallExpression': {
        const [given, ...others] = node.arguments
        const called = functions[quoted(node.callee)]
        if (called && given && !others.length) return called(read(given))
        break
      }
      case 'MemberExpression': {
        // Looked up by the source text, so the spelling has to match the key, spaces included.
        const { field, value } = named.get(quoted(node)) ?? {}
        if (field && value)
          return isNumber(field)
            ? number`coalesce(${value}, 0)`
            : termOf(isDate(field) ? field.type : 'text')`coalesce(${value}, '')`
      }
    }
    return refuse(say`不能计算“${typed(quoted(node))}”，可以用表头字段、上面的参数和运算符`)
  }
  const program = parsed(script)
  const [statement, ...others] = program.body
  // An empty script or one with several statements is passed on as a whole program, for which
  // there is no case, and is so refused.
  return exact(read(statement && !others.length ? statement : program))
}

function parsed(script: string): Program {
  try {
    return parseScript(script)
  } catch {
    return refuse('公式无法执行，请检查括号和引号')
  }
}
