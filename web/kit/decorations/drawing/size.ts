import { onBeforeUnmount, onMounted, shallowRef, type ShallowRef } from 'vue'

/** The whole pixels of an element. One that is hidden keeps the size that it had. */
export function useSize(element: Readonly<ShallowRef<HTMLElement | null>>) {
  const size = shallowRef({ width: 0, height: 0 })
  const observer = new ResizeObserver(([entry]) => {
    const { width = 0, height = 0 } = entry?.contentRect ?? {}
    if (width >= 1 && height >= 1) size.value = { width: Math.floor(width), height: Math.floor(height) }
  })
  onMounted(() => element.value && observer.observe(element.value))
  onBeforeUnmount(() => observer.disconnect())
  return size
}
