/** Listeners for an element that is swiped sideways: `onSwipe` gets 1 for the next and -1 for the previous. */
export function useSwipe(onSwipe: (step: 1 | -1) => void) {
  let start: Touch | undefined
  return {
    touchstart({ touches }: TouchEvent) {
      start = touches.length === 1 ? touches[0] : undefined
    },
    touchend({ changedTouches: [end] }: TouchEvent) {
      if (!start || !end || Math.abs(end.clientY - start.clientY) > 50) return
      const right = end.clientX - start.clientX
      if (Math.abs(right) > 100) onSwipe(right > 0 ? -1 : 1)
    },
  }
}
