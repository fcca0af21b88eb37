import { useRoute, useRouter } from 'vue-router'
import { say } from '@common/sentence'
import { toast } from '@/lib/messages'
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
    go(path, onArrived) {
      // An address without a page would take the whole window away.
      if (!router.resolve(path).matched.length) {
        return toast.warning(say`页面[${path.split('?')[0] ?? ''}]不存在`)
      }
      const stop = router.afterEach(() => {
        stop()
        onArrived?.()
      })
      void router.push(path)
    },
    ...(around && { around }),
  }
}
