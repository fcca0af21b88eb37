import { followDrag } from '@/kit/follow-drag'

/** How near to an edge, in pixels, and how far with each picture. */
const belt = 40
const pace = 12

interface Held {
  /** The pointer is at this place of the window, or what lies below it has scrolled. */
  move(x: number, y: number): void
  drop(event: MouseEvent): void
  /** Brings everything back to where it was before the drag. */
  giveUp(): void
}

/** Follows a pointer that is held down until it lets go. Near an edge of the area that scrolls, the area scrolls on. */
export function hold(press: PointerEvent, area: HTMLElement, { move, drop, giveUp }: Held): void {
  let place: { x: number; y: number } | undefined
  let frame = 0

  function scroll(): void {
    frame = 0
    if (!place) return
    const { left, right, top, bottom } = area.getBoundingClientRect()
    const step = (at: number, from: number, to: number) =>
      at < from + belt ? -pace : at > to - belt ? pace : 0
    const [x, y] = [step(place.x, left, right), step(place.y, top, bottom)]
    if (!x && !y) return
    area.scrollBy(x, y)
    move(place.x, place.y)
    frame = requestAnimationFrame(scroll)
  }

  followDrag(press, {
    move({ clientX: x, clientY: y }) {
      place = { x, y }
      move(x, y)
      frame ||= requestAnimationFrame(scroll)
    },
    drop(event) {
      cancelAnimationFrame(frame)
      drop(event)
    },
    giveUp() {
      cancelAnimationFrame(frame)
      giveUp()
    },
  })
}
