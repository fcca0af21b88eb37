import { reactive, ref, watchEffect, type Ref } from 'vue'
import type { ControlDescriptor } from '@common/design'
import { enterFilters } from '../item/set-up'
import type { FormItem } from '../item/item'

/** A part of a container that is perhaps not to be seen yet. */
export interface Part {
  key: string
  items: readonly ControlDescriptor[] | undefined
  isOpen: boolean
}

/**
 * A form opens with what is to be seen. The rest is drawn right after that is painted, and scripts wait for it, because
 * they reach controls anywhere. Gives the keys of the parts to draw.
 */
export function useDeferredRender({ form }: FormItem, parts: () => readonly Part[]): ReadonlySet<string> {
  const closed = parts().flatMap(({ isOpen, items }) => (!isOpen && items) || [])
  const isPutOff = ref(!form.hasStarted && closed.length > 0)
  if (isPutOff.value) {
    enterFilters(form, closed)
    form.waitFor(nextPaint().then(() => (isPutOff.value = false)))
  }

  const drawn = reactive(new Set<string>())
  watchEffect(() => {
    for (const { key, isOpen } of parts()) if (isOpen || !isPutOff.value) drawn.add(key)
  })
  return drawn
}

/** True from the first time that the condition holds: what was drawn once stays. */
export function onceTrue(condition: () => boolean): Readonly<Ref<boolean>> {
  const wasTrue = ref(false)
  watchEffect(() => {
    if (condition()) wasTrue.value = true
  })
  return wasTrue
}

/** Milliseconds that stand for a paint where none comes: in a hidden page. */
const longestFrame = 50

function nextPaint(): Promise<void> {
  return new Promise((resolve) => {
    requestAnimationFrame(() => setTimeout(resolve))
    setTimeout(resolve, longestFrame)
  })
}
