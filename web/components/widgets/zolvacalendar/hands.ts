import type { Calendar } from '@event-calendar/core'
import { followDrag } from '@/kit/follow-drag'

interface Release {
  jsEvent: Event
  view: Calendar.View
}

/**
 * What the library doesn't know of hands: it takes every drag for meant, to the day that is nearest to where it ended, and
 * a tap for none.
 */
export function watchHands(area: HTMLElement) {
  let isGivenUp = false
  const listening = new AbortController()
  const { signal } = listening

  function begin(press: PointerEvent): void {
    isGivenUp = false
    followDrag(press, {
      giveUp() {
        isGivenUp = true
        // The library ends a drag only where it is let go.
        dispatchEvent(new PointerEvent('pointerup', { isPrimary: true }))
      },
    })
  }
  area.addEventListener('pointerdown', begin, { capture: true, signal })

  return {
    /** Whether it ended on one of the days. Those above the hours are only for what lasts all day. */
    isMeant({ jsEvent, view }: Release, isAllDay: boolean): boolean {
      const { clientX, clientY } = jsEvent as PointerEvent
      const part = document
        .elementsFromPoint(clientX, clientY)
        .find((element) => element.matches('.ec-day, .ec-header, .ec-sidebar'))
      if (isGivenUp || !part?.matches('.ec-day') || !area.contains(part)) return false
      return !view.type.startsWith('timeGrid') || Boolean(part.closest('.ec-all-day')) === isAllDay
    },

    /** Presses a day as a mouse does: swipes scroll, and so the library leaves a tap to others. */
    tap({ dayEl, jsEvent }: Calendar.DateClickInfo): void {
      if (isGivenUp) return
      const { clientX, clientY } = jsEvent as PointerEvent
      const mouse = { bubbles: true, isPrimary: true, pointerType: 'mouse', clientX, clientY }
      // It is still busy with the tap.
      queueMicrotask(() => {
        dayEl.dispatchEvent(new PointerEvent('pointerdown', { ...mouse, buttons: 1 }))
        dayEl.dispatchEvent(new PointerEvent('pointerup', mouse))
      })
    },

    end: () => listening.abort(),
  }
}
