/** How near to an edge, and how far with each picture. */
const belt = 60
const pace = 9

export interface EdgeScroll {
  /** Something is held at this place; without one, nothing is held any more. */
  follow(place?: MouseEvent): void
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
    follow(place) {
      step = place && stepAt(place)
      if (step && !frame) go()
    },
  }
}

function stepAt({ target, clientY }: MouseEvent): { part: Element; by: number } | undefined {
  for (let part = target instanceof Element ? target : null; part; part = part.parentElement) {
    const room = part.scrollHeight - part.clientHeight
    if (room < 1 || !/auto|scroll/.test(getComputedStyle(part).overflowY)) continue
    const { top, bottom } = part.getBoundingClientRect()
    if (clientY < top + belt && part.scrollTop > 0) return { part, by: -pace }
    if (clientY > bottom - belt && part.scrollTop < room - 1) return { part, by: pace }
  }
  return undefined
}
