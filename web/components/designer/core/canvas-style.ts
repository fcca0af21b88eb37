/*
 * Works out background and padding for the two nested areas of a form. A setting of the form wins
 * over the default, and the form's margin becomes the padding of the outer area.
 */
import type { CSSProperties } from 'vue'
import { isBlank } from '@common/blank'
import type { FormSettings } from '@common/design'
import { themeColour } from '@/kit/design-values'

export interface CanvasDefaults {
  bgcolor?: unknown
  forecolor?: unknown
  margin?: unknown
  padding?: unknown
}

/** The form area and, in it, the area that holds the controls. */
export function canvasStyles(
  settings: FormSettings,
  defaults: CanvasDefaults,
  { isWide, hasOneGround = false }: { isWide: boolean; hasOneGround?: boolean | undefined },
): { area: CSSProperties; content: CSSProperties } {
  // A blank setting counts as not set, and with no default either the result is an empty string.
  // Only defaults pass through themeColour; a colour from the settings is used as it stands.
  const setting = (name: string, otherwise: unknown) =>
    String((isBlank(settings[name]) ? otherwise : settings[name]) ?? '')
  const inner = themeColour(defaults.forecolor)
  return {
    area: {
      background: setting('bgcolor', themeColour(isWide ? '#f0f2f5' : defaults.bgcolor)),
      padding: setting('margin', defaults.margin),
    },
    content: {
      background: setting('forebgcolor', hasOneGround ? setting('bgcolor', inner) : inner),
      padding: setting('padding', defaults.padding),
    },
  }
}
