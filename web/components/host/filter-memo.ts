import type { ControlDescriptor } from '@common/design'
import { fieldOf } from '@common/fields/field'
import { comparisons } from '@common/condition/comparisons'
import { parseCondition, type Condition } from '@common/condition/parse'
import { withoutBrackets } from '@common/condition/print'
import { constantsOf, testsOf } from '@common/condition/tests'
import { writtenFor } from '@common/rounding'
import { shortened } from '@common/shortened'
import { textOf } from '@/lib/format/text'
import { getLang, listed } from '@/lib/translation'
import { codeText } from './code-text'
import type { FieldWords } from './column-words'
import { readTick } from './record/defaults'
import { tickEndsOf } from './record/field-values'
import { offeredNames } from './record/held-words'
import { offeredBy } from './record/offered'
import { commonFields } from './record-names'

/** What narrows a list, for its head on paper and in workbooks. */
export interface Narrowing {
  filters: readonly { name: string; value: unknown; input: ControlDescriptor | undefined }[]
  /** All conditions, as the server gets them. */
  condition: string
  /** A text that rows have somewhere. */
  search: string
}

type WordsOf = (field: string) => FieldWords
type Offering = Parameters<typeof offeredBy>[0]
/** A part of a page is also filtered by the inputs of the page. */
type Places = Offering & { form: Offering }

const longestPart = 200
/** Stands between the parts. */
const gap = '  '

/** What narrows a list, in the user's words. What has none is said in general, so that no part passes for the whole. */
export function filterMemo(
  host: Places,
  { filters, condition, search }: Narrowing,
  wordsOf: WordsOf,
): string {
  const parts = [
    ...filters.flatMap(({ name, value, input }) => {
      const text = textOf(value).trim()
      const words = wordsOf(name)
      const title = getLang(input?.title || words.title)
      if (!text) return []
      return title && `${title}: ${input ? inputText(host, input, text, words) : namer(words)(text)}`
    }),
    ...conditionParts(condition, wordsOf),
    ...(search.trim() ? [`${getLang('搜索')}: ${search.trim()}`] : []),
  ]
  const told = parts.filter(Boolean).map((part) => shortened(part, longestPart))
  return [...new Set(told), ...(told.length < parts.length ? [getLang('仅部分数据')] : [])].join(gap)
}

/** A filter's value as its input shows it. */
function inputText(host: Places, control: ControlDescriptor, text: string, words: FieldWords): string {
  const { holds, dateForm } = fieldOf(control)
  if (holds === 'tick') {
    return getLang(readTick(text, control) === tickEndsOf(control).on ? '是' : '否')
  }
  if (holds === 'date') return text.slice(0, dateForm?.pattern.length)
  const offered = offeredBy(host, control) ?? offeredBy(host.form, control)
  // What was found by a search is offered no more.
  const choices = holds === 'choice' ? words.choices : []
  return offered ? offeredNames(offered, control, text) : namer({ choices })(text)
}

/** Gives values by their names, also several codes in one. */
function namer({ choices }: Pick<FieldWords, 'choices'>): (value: string) => string {
  const nameOf = codeText({ enumarr: choices }, getLang)
  return (value) => textOf(nameOf(value))
}

/** An empty text stands for a condition that has no words. */
function conditionParts(text: string, wordsOf: WordsOf): string[] {
  try {
    const condition = parseCondition(text)
    return condition ? partsOf(condition, 'and').map((part) => conditionText(part, wordsOf) ?? '') : []
  } catch {
    // Other servers' conditions may say more than can be read here.
    return ['']
  }
}

const partsOf = (condition: Condition, kind: 'and' | 'or'): Condition[] =>
  condition.kind === kind ? condition.parts.flatMap((part) => partsOf(part, kind)) : [condition]

/** Where a choice stands among several, joined by ",": the part before this one has named it. */
function isAmongOthers(part: Condition): boolean {
  const patterns = part.kind === 'and' ? testsOf(part).flatMap(constantsOf) : []
  return patterns[0] === '%,%' && patterns.every((pattern) => /^%,|,%$/.test(pattern))
}

function conditionText(condition: Condition, wordsOf: WordsOf): string | undefined {
  switch (condition.kind) {
    case 'and':
    case 'or': {
      const parts = partsOf(condition, condition.kind)
        .filter((part) => !isAmongOthers(part))
        .map((part) => conditionText(part, wordsOf))
      const word = getLang(condition.kind === 'or' ? '或者' : '并且')
      if (parts.includes(undefined)) return undefined
      return parts.length > 1 ? `(${parts.join(` ${word} `)})` : parts[0]
    }
    case 'compare':
    case 'between':
    case 'in': {
      const words = wordsOf(condition.field)
      // What programs know rows by says nothing to people.
      const isKnown = words.title && !commonFields.includes(condition.field)
      const text = isKnown && testText(condition, namer(words))
      return text ? getLang(words.title) + text : undefined
    }
    default:
      return undefined
  }
}

type Test = Extract<Condition, { kind: 'compare' | 'between' | 'in' }>

/** What is said of a field, behind its title. */
function testText(test: Test, named: (value: string) => string): string | undefined {
  if (test.kind === 'between') {
    const ends = [named(writtenFor(test.from, 'least')), named(writtenFor(test.to, 'greatest'))]
    return `: ${[...new Set(ends)].join(' – ')}`
  }
  if (test.kind === 'in') return `: ${listed(test.values.map(named))}`
  const { comparison, value } = test
  if (!value.trim()) return undefined
  if (comparison === '=') return `: ${named(value)}`
  if (comparison !== 'like') {
    const side = comparison === '<' || comparison === '>=' ? 'least' : 'greatest'
    return ` ${comparison} ${named(writtenFor(value, side))}`
  }
  const sought = value.replace(/^%|%$/g, '')
  const like = comparisons.find(({ pattern }) => pattern.replace('*', () => sought) === value)
  return like && ` ${getLang(like.label)} ${withoutBrackets(sought)}`
}
