import { effect, onBeforeUnmount, onMounted, queuePostFlushCb, watch, type Ref } from 'vue'

/**
 * Keeps a copy of a pattern in the holder for each item, and draws it anew by itself when something changes that its
 * drawing reads. Hundreds of links cost as little as in a plain page this way: no list is gone through when one moves.
 */
export function useLayer<Item extends object>(
  holder: Readonly<Ref<Element | null>>,
  items: () => readonly Item[],
  pattern: () => Element,
  draw: (element: Element, item: Item) => void,
): void {
  const drawn = new Map<Item, { element: Element; end(): void }>()

  function remove(item: Item): void {
    drawn.get(item)?.end()
    drawn.get(item)?.element.remove()
    drawn.delete(item)
  }

  function update(): void {
    const shown = new Set(items())
    for (const item of drawn.keys()) if (!shown.has(item)) remove(item)
    const added = document.createDocumentFragment()
    const first = pattern()
    for (const item of shown) {
      if (drawn.has(item)) continue
      const element = first.cloneNode(true) as Element
      // Once for all that has changed, like a component.
      const redraw = () => void (running.effect.dirty && running())
      const running = effect(() => draw(element, item), { scheduler: () => queuePostFlushCb(redraw) })
      drawn.set(item, { element, end: () => running.effect.stop() })
      added.append(element)
    }
    holder.value?.append(added)
  }

  onMounted(update)
  watch(items, update, { flush: 'post' })
  onBeforeUnmount(() => [...drawn.keys()].forEach(remove))
}
