import { isBlank } from '@common/blank'
import type { GridColumn } from '@common/design'
import { wordsOf } from '@/kit/markup-text'
import { textOf } from '@/lib/format/text'
import { getLang, inEveryLanguage } from '@/lib/translation'
import type { Row } from '@/components/host/host'
import { choicesOf, type Choice } from '../edit/cell-value'
import { editorOptions, isTicked } from './cell-text'

const ticks = { true: '是', false: '否' }

/** A check box in words: those of its design, or plain ones where it has none. */
export function tickText(column: GridColumn, value: unknown): string {
  const { trueview, falseview } = editorOptions(column)
  const [view, plain] = isTicked(column, value) ? [trueview, ticks.true] : [falseview, ticks.false]
  return isBlank(value) ? '' : wordsOf(textOf(view)) || getLang(plain)
}

/** What a column's cells show in place of the values that they store. */
function captionsOf(column: GridColumn, dataSets: Row | undefined): Choice[] {
  const { edittype = '', enumarr } = column
  if (edittype === 'checkbox') {
    const { truelabel, trueview, falselabel, falseview } = editorOptions(column)
    const words = (view: unknown, plain: string, value: unknown) =>
      [textOf(view), ...inEveryLanguage(plain)].map((label) => ({ label, value }))
    return [...words(trueview, ticks.true, truelabel), ...words(falseview, ticks.false, falselabel)]
  }
  if (['select', 'radio'].includes(edittype)) return choicesOf(column, dataSets)
  const names = Array.isArray(enumarr) ? (enumarr as { code: unknown; name: unknown }[]) : []
  return names.map(({ code, name }) => ({ label: textOf(name), value: code }))
}

/**
 * Gives a function that finds the stored value for a text that a column shows, as exported sheets have it. A text that
 * is a value itself, or that several values show, stays as it is.
 */
export function captionReader(column: GridColumn, dataSets?: Row): (content: unknown) => unknown {
  const captions = captionsOf(column, dataSets)
  if (!captions.length) return (content) => content
  const stored = new Set(captions.map(({ value }) => textOf(value)))
  const byLabel = new Map<string, Set<unknown>>()
  for (const { label, value } of captions) {
    const text = wordsOf(label).trim()
    if (text) byLabel.set(text, (byLabel.get(text) ?? new Set()).add(value))
  }
  function valueOf(text: string): unknown {
    const values = stored.has(text) ? undefined : byLabel.get(text)
    return values?.size === 1 ? [...values][0] : undefined
  }
  return (content) => {
    const text = textOf(content).trim()
    const value = valueOf(text)
    if (value !== undefined || !text.includes(',')) return value ?? content
    const values = text.split(',').map((part) => valueOf(part.trim()))
    return values.includes(undefined) ? content : values.join(',')
  }
}
