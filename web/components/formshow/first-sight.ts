import { onBeforeUnmount, shallowRef, watch, type ShallowRef } from 'vue'

/** Milliseconds after which a page shows itself piece by piece. */
const patience = 700
const step = 50

/**
 * Portal pages are made of parts that arrive one by one, and each would push the others away. So the page stays covered
 * until nothing in it is awaited any more, for a moment at most. Who types in it sees it at once.
 */
export function useFirstSight(root: Readonly<ShallowRef<HTMLElement | null>>, isDrawn: () => boolean) {
  const isCovered = shallowRef(false)
  let timer = 0
  let end = 0

  function look(wasStill = false): void {
    const has = (part: string) => Boolean(root.value?.querySelector(`form ${part}`))
    const isStill = !has('[aria-busy="true"]')
    // What has just come may bring parts of its own.
    isCovered.value = performance.now() < end && !has(':focus') && !(isStill && wasStill)
    if (isCovered.value) timer = window.setTimeout(() => look(isStill), step)
  }

  watch(isDrawn, (isThere) => {
    clearTimeout(timer)
    isCovered.value = isThere
    end = performance.now() + patience
    if (isThere) timer = window.setTimeout(look, step)
  })
  onBeforeUnmount(() => clearTimeout(timer))
  return isCovered
}
