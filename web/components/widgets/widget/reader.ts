import { onScopeDispose, ref } from 'vue'

/** After this time without a move or a key nobody reads: on a wall the pointer lies where somebody has left it. */
const attention = 30_000

/** Whether somebody reads what moves by itself, which then stands still. `hands` are the listeners for its element. */
export function useReader() {
  const isReading = ref(false)
  let end: ReturnType<typeof setTimeout> | undefined
  let place = ''
  function leave(): void {
    clearTimeout(end)
    isReading.value = false
  }
  function read(): void {
    clearTimeout(end)
    isReading.value = true
    end = setTimeout(leave, attention)
  }
  /** Browsers also tell a move when something else comes below the pointer. */
  function move({ screenX, screenY }: PointerEvent): void {
    const next = `${screenX} ${screenY}`
    if (next !== place) read()
    place = next
  }
  onScopeDispose(leave)
  const hands = {
    pointerenter: move,
    pointermove: move,
    pointerleave: leave,
    focusin: read,
    keydown: read,
    focusout: leave,
  }
  return { isReading, hands }
}
