import { useRoute, useRouter } from 'vue-router'
import { overlayAround } from '@/components/dialogs/overlay-around'
import type { HostOptions } from './host'
import { useHost } from './use-host'

/** What the host of a page learns from the place where that stands. For the setup of the component that shows it. */
export function pageOptions(): Partial<HostOptions> {
  const route = useRoute()
  const router = useRouter()
  const around = overlayAround()
  return {
    parent: useHost(),
    query: route.query,
    path: route.fullPath,
    go(path, onArrived, isInstead) {
      const stop = router.afterEach(() => {
        stop()
        onArrived?.()
      })
      void (isInstead ? router.replace(path) : router.push(path))
    },
    ...(around && { around }),
  }
}
