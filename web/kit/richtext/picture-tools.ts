const gap = 4
/** Below a picture stands its size. */
const below = 20

/** Puts the tools of a picture's frame beside it, where the text is in sight. Tells whether the picture is. */
export function placeTools(frame: HTMLElement, picture: Element, text: Element): boolean {
  const room = text.getBoundingClientRect()
  const { left, top, bottom } = picture.getBoundingClientRect()
  if (bottom <= room.top || top >= room.bottom) return false
  for (const tools of frame.querySelectorAll<HTMLElement>('.toolbar, .attributes-panel')) {
    tools.style.maxWidth = `${room.width - 2 * gap}px`
    const { offsetWidth: width, offsetHeight: height } = tools
    const x = Math.max(Math.min(left, room.right - gap - width), room.left + gap)
    let y = top - gap - height
    if (y < room.top) y = bottom + below
    if (y + height > room.bottom) y = Math.max(top, room.top) + gap
    Object.assign(tools.style, { left: `${x - left}px`, top: `${y - top}px`, transform: 'none' })
  }
  return true
}
