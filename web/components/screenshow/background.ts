import type { FormSettings } from '@common/design'
import { textOf } from '@/lib/format/text'

/** The ground of a screen: its picture, stretched over the whole, and its colour where that is missing. */
export function screenBackground({ bgcolor, bgimg }: FormSettings): Record<string, string> {
  const picture = textOf(bgimg)
  const path = picture.includes('/') ? picture : `screenbg/${picture}`
  return {
    backgroundColor: textOf(bgcolor),
    ...(picture && {
      backgroundImage: `url(${JSON.stringify(`img/screenimg/${path}`)})`,
      backgroundRepeat: 'no-repeat',
      backgroundSize: '100% 100%',
    }),
  }
}

type Colour = readonly [red: number, green: number, blue: number]

/** Whether texts without a colour of their own have to be light. The pictures for screens are all dark. */
export function isDarkScreen({ bgcolor, bgimg }: FormSettings): boolean {
  const ground = readColour(textOf(bgcolor))
  if (textOf(bgimg) || !ground) return true
  const [red, green, blue] = ground
  return 0.3 * red + 0.59 * green + 0.11 * blue < 140
}

const light: Colour = [126, 176, 255]
/** How much light there is in what tables, inputs and cards are drawn with. */
const shades = {
  surface: 0.07,
  'surface-soft': 0.12,
  'surface-hover': 0.18,
  'line-soft': 0.2,
  line: 0.26,
  'line-strong': 0.42,
}

/** Has the surfaces of a dark screen match its ground. */
export function screenShades(settings: FormSettings): Record<string, string> {
  const ground = readColour(textOf(settings.bgcolor))
  if (!ground || !isDarkScreen(settings)) return {}
  const lit = (share: number) =>
    `rgb(${ground.map((channel, at) => Math.round(channel + ((light[at] ?? 0) - channel) * share)).join(', ')})`
  return Object.fromEntries(Object.entries(shades).map(([name, share]) => [`--${name}`, lit(share)]))
}

/** Reads "#rgb", "#rrggbb" and "rgb(…)". Designers pick no others. */
function readColour(text: string): Colour | undefined {
  const digits = /^#([\da-f]{3,8})$/i.exec(text.trim())?.[1]
  const parts = digits
    ? (digits.length < 6 ? [...digits].map((digit) => digit + digit) : (digits.match(/../g) ?? [])).map(
        (pair) => parseInt(pair, 16),
      )
    : (text.match(/[\d.]+/g) ?? []).map(Number)
  const [red, green, blue] = parts
  return red === undefined || green === undefined || blue === undefined ? undefined : [red, green, blue]
}
