import { isEmptyText } from '@common/blank'
import type { ControlDescriptor } from '@common/design'
import { asStored } from '@/components/host/row-words'
import { textOf } from '@/lib/format/text'
import { withTexts } from '@/lib/translated-data'
import { getLang, isChinese } from '@/lib/translation'
import type { ChartSource, Draw, Drawing } from './drawing'
import { rowList, type Row } from './rows'
import { group, settingsOf } from './settings'

/** The settings whose texts a chart shows; others name fields, colours and places. */
const shownSettings = new Set(['text', 'subtext', 'title', 'name', 'seriesname', 'xtitle', 'ytitle'])

export interface TranslatedDrawing extends Drawing {
  /** What scripts know for a name or a row of the chart. */
  stored(shown: unknown): unknown
}

/** The fields whose values name categories and series. Bubbles have numbers on both axes. */
function namingFields(config: ControlDescriptor): string[] {
  const settings = settingsOf(config)
  const { xfield, classfield } = settings
  const fields =
    config.type === 'chart-scatter' ? [classfield] : [xfield, group(settings, 'series').seriesfield]
  return fields.map(textOf)
}

/**
 * Draws a chart as people read its rows: with names in place of codes, and in their language. That comes before the
 * drawing, because names decide how much room they take.
 */
export function drawTranslated(draw: Draw, source: ChartSource, words = asStored): TranslatedDrawing {
  const fields = namingFields(source.config)
  const isNameless = (row: Row, field: string) => field in row && isEmptyText(row[field])
  const isNamed = (row: Row) =>
    fields.some((field) => isNameless(row, field) || words(field, row[field]) !== row[field])
  const hasNames = rowList(source.rows).some(isNamed)
  if (isChinese() && !hasNames) return { ...draw(source), stored: (shown) => shown }
  const sources = new Map<string, unknown>()
  /** Charts tell categories by their names: of two that read alike, one gets a sign that nobody sees. */
  function distinct(text: string, stored: unknown): string {
    while (sources.has(text) && sources.get(text) !== stored) text += '\u200b'
    sources.set(text, stored)
    return text
  }
  const translate = (text: string) => distinct(getLang(text), text)
  function nameOf(field: string, code: unknown): unknown {
    // A slice or mark without a word would be nobody's.
    if (isEmptyText(code)) return distinct(getLang('（空）'), '')
    const name = words(field, code)
    if (name !== code) return distinct(textOf(name), code)
    return typeof code === 'string' ? translate(code) : code
  }
  // Lists are long: what needs no translation stays as it is.
  const isChanged = (field: string) => !isChinese() || !field || fields.includes(field)
  const shownRow = (row: Row) => ({
    ...(isChinese() ? row : (withTexts(row, translate) as Row)),
    ...Object.fromEntries(
      fields.flatMap((field) => (field in row ? [[field, nameOf(field, row[field])]] : [])),
    ),
  })
  const codeOf = (text: string, field = '') =>
    (isChanged(field) && sources.has(text) ? sources.get(text) : text) as string
  /** Points go by texts, also where their rows have numbers. */
  function stored(shown: unknown): unknown {
    if (typeof shown === 'string') return textOf(codeOf(shown))
    const data = withTexts(shown, codeOf)
    const { name } = Object(shown) as { name?: unknown }
    return typeof name === 'string' ? { ...(data as object), name: stored(name) } : data
  }

  const options = withTexts(source.config.options, (text, key) =>
    shownSettings.has(key) ? translate(text) : text,
  ) as ControlDescriptor['options']
  const drawing = draw(
    Object.create(source, {
      config: { value: { ...source.config, options } },
      rows: { value: hasNames ? rowList(source.rows).map(shownRow) : withTexts(source.rows, translate) },
      ...(hasNames && { stored: { value: stored } }),
    }) as ChartSource,
  )
  return { ...drawing, stored }
}
