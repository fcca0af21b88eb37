import { textOf } from '@/lib/format/text'
import type { FormParameters } from './dialogs'
import type { OverlayView } from './overlays'

/**
 * Whether an overlay that opens again is asked for another record, or other rows, than it shows: these would pass for
 * them. The window of a reference stays as it was left, whichever row asks.
 */
export function asksForOther(before: FormParameters, now: FormParameters, view?: OverlayView): boolean {
  if (now.bhead !== undefined) return false
  // Its user may have gone on to another record.
  const shown = view && 'data' in view ? textOf(view.data?.keyid) : ''
  const isPassed = Boolean(shown && now.key) && textOf(now.key) !== shown
  return isPassed || askedText(before) !== askedText(now)
}

/** What scripts hand over beside it is their own. */
function askedText({ filter = {}, ...parameters }: FormParameters): string {
  const values = Object.entries(parameters).filter(([, value]) => !/object|function/.test(typeof value))
  const locks = Object.entries(filter).map(([list, asked]) => [list, asked?.lock])
  return JSON.stringify([values, locks])
}
