import { onBeforeUnmount, shallowRef, watch, type ShallowRef } from 'vue'

/** Milliseconds after which a page shows itself piece by piece. */
const patience = 700
const step = 50

/**
 * Portal pages are made of parts that arrive one by one, and each would push the others away. So the page stays covered
 * until nothing in it is awaited any more, for a moment at most.
 */
export function useFirstSight(root: Readonly<ShallowRef<HTMLElement | null>>, isDrawn: () => boolean) {
  const isCovered = shallowRef(false)
  let timer = 0

  function look(left: number, wasStill = false): void {
    const isStill = !root.value?.querySelector('form [aria-busy="true"]')
    // What has just come may bring parts of its own.
    isCovered.value = left > 0 && !(isStill && wasStill)
    if (isCovered.value) timer = window.setTimeout(() => look(left - step, isStill), step)
  }

  watch(isDrawn, (isThere) => {
    clearTimeout(timer)
    isCovered.value = isThere
    if (isThere) timer = window.setTimeout(() => look(patience), step)
  })
  onBeforeUnmount(() => clearTimeout(timer))
  return isCovered
}
