import type { ControlDescriptor } from '@common/design'
import { withTexts } from '@/lib/translated-data'
import { getLang, isChinese } from '@/lib/translation'
import type { ChartSource, Draw, Drawing } from './drawing'

/** The settings whose texts a chart shows; others name fields, colours and places. */
const shownSettings = new Set(['text', 'subtext', 'title', 'name', 'seriesname', 'xtitle', 'ytitle'])

export interface TranslatedDrawing extends Drawing {
  /** What scripts know for a name or a row of the chart. */
  stored(shown: unknown): unknown
}

/**
 * Draws a chart in the user's language. Names are translated before it is drawn, because they decide how much room they
 * take.
 */
export function drawTranslated(draw: Draw, source: ChartSource): TranslatedDrawing {
  if (isChinese()) return { ...draw(source), stored: (shown) => shown }
  const sources = new Map<string, string>()
  function translate(text: string): string {
    const translation = getLang(text)
    if (translation !== text) sources.set(translation, text)
    return translation
  }

  const options = withTexts(source.config.options, (text, key) =>
    shownSettings.has(key) ? translate(text) : text,
  ) as ControlDescriptor['options']
  const drawing = draw(
    Object.create(source, {
      config: { value: { ...source.config, options } },
      rows: { value: withTexts(source.rows, translate) },
    }) as ChartSource,
  )
  return { ...drawing, stored: (shown) => withTexts(shown, (text) => sources.get(text) ?? text) }
}
