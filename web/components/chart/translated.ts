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
  /** Charts tell categories by their names: of two that are translated alike, one gets a sign that nobody sees. */
  function translate(text: string): string {
    let translation = getLang(text)
    while ((sources.get(translation) ?? text) !== text) translation += '\u200b'
    sources.set(translation, text)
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
