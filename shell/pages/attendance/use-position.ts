import { ref, shallowRef } from 'vue'
import { device, type Position } from '@shell/device'
import type { Page } from '@shell/kit/pages'

/** How long a position counts, in milliseconds: people walk on while a page stays open. */
const lifetime = 60_000

/** Where the phone is. Whoever comes back to the page later is looked for again. */
export function usePosition(page: Page) {
  const position = ref<Position>()
  /** Why there is none. */
  const fault = ref('')
  /** The newest try. A browser whose user ignores its question never answers, so another one may begin meanwhile. */
  const locating = shallowRef<Promise<Position>>()
  const time = () => device.clock.now().getTime()
  let locatedAt = time()

  async function locate(): Promise<void> {
    position.value = undefined
    fault.value = ''
    const own = (locating.value = device.place.get())
    const found = await own.catch((error: Error) => error)
    if (locating.value !== own) return
    locating.value = undefined
    locatedAt = time()
    if (found instanceof Error) fault.value = found.message
    else position.value = found
  }

  const isOld = () => Math.abs(time() - locatedAt) > lifetime
  page.onShow(() => isOld() && locate())
  return { position, fault, locating, locate, isOld }
}
