import { onBeforeUnmount, onMounted, reactive, ref, watchEffect, type Ref } from 'vue'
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
 * A form opens with what is to be seen. The rest is drawn when it is opened or when the browser has time, one part
 * after the other, because scripts and checks reach controls anywhere. Gives the keys of the parts to draw.
 */
export function useDeferredRender(item: FormItem, parts: () => readonly Part[]): ReadonlySet<string> {
  const drawn = reactive(new Set<string>())
  for (const { isOpen, items } of parts()) if (!isOpen && items) enterFilters(item.form, items)
  watchEffect(() => {
    for (const { key, isOpen } of parts()) if (isOpen) drawn.add(key)
  })

  let stop = (): void => undefined
  function drawNext(): void {
    const next = parts().find(({ key }) => !drawn.has(key))
    if (!next) return
    stop = whenIdle(() => {
      drawn.add(next.key)
      drawNext()
    })
  }
  onMounted(drawNext)
  onBeforeUnmount(() => stop())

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

function whenIdle(work: () => void): () => void {
  if (typeof requestIdleCallback === 'undefined') {
    const timer = setTimeout(work, 200)
    return () => clearTimeout(timer)
  }
  const request = requestIdleCallback(work, { timeout: 3000 })
  return () => cancelIdleCallback(request)
}
