import { reactive, ref, watchEffect, type Ref } from 'vue'
import type { ControlDescriptor } from '@common/design'
import { nextTask } from '@/lib/next-task'
import type { FormItem } from '../item/item'

/** A part of a container that is perhaps not to be seen yet. */
export interface Part {
  key: string
  items: readonly ControlDescriptor[] | undefined
  isOpen: boolean
}

/**
 * A form opens with what is to be seen. The rest is drawn right after, in a task of its own, and scripts wait for it, because
 * they reach controls anywhere. Gives the keys of the parts to draw.
 */
export function useDeferredRender(item: FormItem, parts: () => readonly Part[]): ReadonlySet<string> {
  const { form } = item
  const isPutOff = ref(!form.hasStarted && parts().some(({ isOpen, items }) => !isOpen && items?.length))
  if (isPutOff.value) {
    // To insist on the browser's painting would cost a whole frame when the record is there already.
    form.waitFor(nextTask().then(() => (isPutOff.value = false)))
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
