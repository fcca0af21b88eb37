import type { ComparisonChoice } from '@common/condition/comparisons'
import type { Condition } from '@common/condition/parse'
import { literal } from '@common/condition/print'
import { fieldOf } from '@common/fields/field'
import { foldSearch } from '@common/search-words'
import { textOf } from '@/lib/format/text'
import { getLang } from '@/lib/translation'
import { captionsOf, pickedChoices } from '@/components/zolvatable/core/captions'
import { cellText } from '@/components/zolvatable/core/cell-text'
import type { Answer, Question } from './column-condition'
import { enumChoices, type Choice } from './columns'

/** What a text asks of a column whose cells may show names in place of what is stored. */
export function choiceAnswer(text: string, comparison: ComparisonChoice, question: Question): Answer {
  const { column, dataSets } = question
  const isOrder = /[<>]/.test(comparison.comparison)
  const isPart = comparison.comparison === 'like'
  const answer = (condition: Condition) => conditionAnswer(condition, comparison)
  const names = captionsOf(column, dataSets).map(({ value, label }) => ({
    value: textOf(value),
    label: fold(label),
  }))

  // A whole name is exactly its choice, and several may share it.
  const picked = pickedValues(question)
  const chosen = picked.length ? picked : valuesOf(names.filter(({ label }) => label === fold(text)))
  const [first] = chosen
  if (first !== undefined) {
    const isCompared = isOrder || (chosen.length === 1 && !isPart && !column.hasSeveral)
    return isCompared ? { text: first } : answer(isOneOf(column, chosen))
  }

  const several = severalIn(fold(text), names)
  if (several.length) {
    const together = several.join(',')
    if (!isPart) return { text: together }
    const each = several.map((value) => isOneOf(column, [value]))
    return answer({ kind: 'or', parts: [isOneOf(column, [together]), { kind: 'and', parts: each }] })
  }

  // A column of yes and no holds nothing else.
  const isFlag = names.length > 0 && names.every(({ value }) => value === '1' || value === '0')
  if (isFlag && !isPart) return { fault: 'choice' }
  const condition = isOrder ? undefined : partCondition(text, comparison, question)
  return condition ? answer(condition) : { text }
}

/** Rows that meet a condition, or all others. */
export const conditionAnswer = (condition: Condition, { comparison }: ComparisonChoice): Answer => ({
  condition: comparison === '!=' ? { kind: 'not', part: condition } : condition,
})

const fold = (text: string) => foldSearch(text.trim())
const valuesOf = (choices: readonly Choice[]) => [...new Set(choices.map(({ value }) => value))]

/** Each takes three comparisons, of which servers take some hundreds. No drop-down for several choices has so many alike. */
const mostAmong = 50

/** Every server can read it, whether or not it knows that a field holds several values. */
function isOneOf({ field, hasSeveral }: Question['column'], values: string[]): Condition {
  const [value = '', ...more] = values
  const alone: Condition = more.length
    ? { kind: 'in', field, values }
    : { kind: 'compare', field, comparison: '=', value }
  if (!hasSeveral || values.length > mostAmong) return alone
  const like = (pattern: string): Condition => ({
    kind: 'compare',
    field,
    comparison: 'like',
    value: pattern,
  })
  const among = values.map(literal).flatMap((one) => [`${one},%`, `%,${one},%`, `%,${one}`].map(like))
  // The first part spares most rows the many others.
  return { kind: 'or', parts: [alone, { kind: 'and', parts: [like('%,%'), { kind: 'or', parts: among }] }] }
}

/** What was picked from a list, and what reads like it there. Nothing for what is no choice. */
export function pickedValues({ column, value, isPicked }: Question): string[] {
  const text = textOf(value).trim()
  if (isPicked && column.dbtype === 'refer') return [text]
  const choices = isPicked ? enumChoices(column.f_enumstr) : []
  const picked = choices.find((choice) => choice.value === text)
  return picked ? valuesOf([picked, ...choices.filter(({ label }) => label === picked.label)]) : []
}

/** Cells join names in the way of their language: "红、绿", "red, green". */
const between = /^\s*(?:[,，、]\s*|$)/

/** The choices of a cell that shows several. Names may hold commas themselves. */
function severalIn(text: string, names: readonly Choice[]): string[] {
  if (!/[,，、]/.test(text)) return []
  const longestFirst = [...names].sort((a, b) => b.label.length - a.label.length)
  const values: string[] = []
  for (let rest = text; rest;) {
    const behind = (label: string) => rest.slice(label.length)
    const name = longestFirst.find(
      ({ label }) => label && rest.startsWith(label) && between.test(behind(label)),
    )
    if (!name) return []
    values.push(name.value)
    rest = behind(name.label).replace(between, '')
  }
  return values
}

const holds: Record<string, (text: string, part: string) => boolean> = {
  '*': (text, part) => text === part,
  '*%': (text, part) => text.startsWith(part),
  '%*': (text, part) => text.endsWith(part),
  '%*%': (text, part) => text.includes(part),
}

/** The choices whose names have a text in them, and other values, which cells show as they are. Nothing where all do so. */
function partCondition(
  text: string,
  { comparison, pattern }: ComparisonChoice,
  { column, dataSets }: Question,
): Condition | undefined {
  const isHit = (shown: string) => holds[pattern]?.(fold(shown), fold(text)) ?? false
  const show = cellText(column, undefined, dataSets, getLang)
  const named = pickedChoices(column, dataSets)
    .map(({ value, label }) => ({ value: textOf(value), label, shown: textOf(show(value)) }))
    .filter(({ value, shown }) => fieldOf(column).holds === 'tick' || shown !== value)
  const found = valuesOf(named.filter(({ label }) => isHit(label)))
  // Their codes would be found, which nobody sees.
  const hidden = valuesOf(named.filter(({ value, label }) => isHit(value) && !isHit(label)))
  if (!found.length && !hidden.length) return undefined

  const isPart = comparison === 'like'
  const stored: Condition = {
    kind: 'compare',
    field: column.field,
    comparison: isPart ? 'like' : '=',
    value: pattern.replace('*', () => (isPart ? literal(text) : text)),
  }
  const others: Condition = hidden.length
    ? { kind: 'and', parts: [stored, { kind: 'not', part: isOneOf(column, hidden) }] }
    : stored
  return found.length ? { kind: 'or', parts: [isOneOf(column, found), others] } : others
}
