import { watch, type Ref } from 'vue'

/**
 * Whoever turns the page at its last row, or searches there, goes on with the first of the rows that come. `asked` tells
 * what these are: the same rows may be loaded again.
 */
export function followPages(
  scroller: Ref<HTMLElement | null>,
  asked: () => unknown,
  rows: () => unknown,
): void {
  let shown = asked()
  watch(
    rows,
    () => {
      const now = asked()
      if (shown !== now && scroller.value) scroller.value.scrollTop = 0
      shown = now
    },
    { flush: 'post' },
  )
}
