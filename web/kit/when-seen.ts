import { onBeforeUnmount, onMounted, type Ref } from 'vue'

/** Runs the work once, as soon as the element comes into view: heavy controls in closed parts cost nothing. */
export function whenSeen(element: Readonly<Ref<HTMLElement | null>>, work: () => void): void {
  const observer = new IntersectionObserver((entries) => {
    if (!entries.some(({ isIntersecting }) => isIntersecting)) return
    observer.disconnect()
    work()
  })
  onMounted(() => element.value && observer.observe(element.value))
  onBeforeUnmount(() => observer.disconnect())
}
