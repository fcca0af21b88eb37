import { onScopeDispose } from 'vue'
import { device, type Stop } from '@shell/device'

/**
 * Listeners for an element that is held down, or asked for its menu by a right click or the menu key. The tap that ends
 * a long press is swallowed.
 */
export function useLongPress(onPress: () => void) {
  let stop: Stop = () => undefined
  let start = { x: 0, y: 0 }
  let isDown = false
  let wasLong = false
  onScopeDispose(() => stop())

  function press(): void {
    stop()
    wasLong = isDown
    onPress()
  }

  function release(): void {
    stop()
    isDown = false
  }

  return {
    pointerdown({ clientX: x, clientY: y, button }: PointerEvent) {
      stop()
      isDown = true
      wasLong = false
      start = { x, y }
      if (button === 0) stop = device.clock.after(500, press)
    },
    pointermove({ clientX, clientY }: PointerEvent) {
      if (Math.hypot(clientX - start.x, clientY - start.y) > 10) stop()
    },
    pointerup: release,
    pointercancel: release,
    contextmenu(event: Event) {
      event.preventDefault()
      press()
    },
    clickCapture(event: Event) {
      if (wasLong) event.stopPropagation()
      wasLong = false
    },
  }
}
