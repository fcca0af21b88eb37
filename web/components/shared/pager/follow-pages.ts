import { watch, type Ref } from 'vue'

/**
 * Whoever turns the page at its last row, or searches there, goes on with the first of the rows that come. `asked` tells
 * what these are: the same rows may be loaded again.
 */
export function followPages(
  list: Readonly<Ref<HTMLElement | null>>,
  asked: () => unknown,
  rows: () => unknown,
  toFirst: (list: HTMLElement) => void = (scroller) => (scroller.scrollTop = 0),
): void {
  let shown = asked()
  watch(
    rows,
    () => {
      const now = asked()
      if (shown !== now && list.value) toFirst(list.value)
      shown = now
    },
    { flush: 'post' },
  )
}
