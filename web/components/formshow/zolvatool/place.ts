import type { FormSettings } from '@common/design'

export interface Point {
  left: number
  top: number
}

export interface Size {
  width: number
  height: number
}

export type Place = Partial<Record<'left' | 'top' | 'right' | 'bottom', string>>

const edge = '10px'
const corners: Record<string, Place> = {
  lt: { left: edge, top: edge },
  lb: { left: edge, bottom: edge },
  rt: { right: edge, top: edge },
  rb: { right: edge, bottom: edge },
}

export const atPoint = ({ left, top }: Point): Place => ({ left: `${left}px`, top: `${top}px` })

/** Where the button stands: where its user dragged it to, else where the designer wants it, else at its usual place. */
export function placeOf(dragged: string, settings: FormSettings, page: Size): Place | undefined {
  if (dragged) {
    const [left = NaN, top = NaN, ...more] = dragged.split(',').map(Number)
    if (more.length || !Number.isFinite(left) || !Number.isFinite(top)) return undefined
    return atPoint({
      left: left > page.width ? page.width - 30 : left,
      top: top > page.height ? page.height - 30 : top,
    })
  }
  if (settings.pointpos !== 'def') return corners[String(settings.pointpos)]
  const own = (['right', 'left', 'top', 'bottom'] as const).flatMap((side) => {
    const length = settings[`point${side}`]
    return length ? [[side, String(length)]] : []
  })
  return Object.fromEntries(own) as Place
}

/** The nearest place to the mouse that keeps the button in its area. */
export function mousePlace({ left, top }: Point, { width, height }: Size): Point {
  const lowest = height - 20
  return {
    left: Math.max(0, Math.min(left, width - 40)),
    top: top > lowest ? lowest - 30 : Math.max(0, top),
  }
}

export function fingerPlace({ left, top }: Point, { width }: Size): Point {
  return { left: Math.max(0, Math.min(left, width - 30)), top: Math.max(2, top) }
}
