/** How near to an edge, and how far with each picture. */
const belt = 60
const pace = 9

export interface EdgeScroll {
  /** Something is held over this part of the page, at this height. */
  follow(over: Element | null, height: number): void
  end(): void
}

/** While something is held near the upper or lower edge of a part that scrolls, that part scrolls on. */
export function edgeScroll(): EdgeScroll {
  let step: ReturnType<typeof stepAt>
  let frame = 0

  function go(): void {
    if (step) step.part.scrollTop += step.by
    frame = step ? requestAnimationFrame(go) : 0
  }
  return {
    follow(over, height) {
      step = stepAt(over, height)
      if (step && !frame) go()
    },
    end: () => void (step = undefined),
  }
}

function stepAt(over: Element | null, height: number): { part: Element; by: number } | undefined {
  for (let part = over; part; part = part.parentElement) {
    const room = part.scrollHeight - part.clientHeight
    if (room < 1 || !/auto|scroll/.test(getComputedStyle(part).overflowY)) continue
    const { top, bottom } = part.getBoundingClientRect()
    if (height < top + belt && part.scrollTop > 0) return { part, by: -pace }
    if (height > bottom - belt && part.scrollTop < room - 1) return { part, by: pace }
  }
  return undefined
}
