import { createApp, defineAsyncComponent, reactive } from 'vue'
import type { Scanner } from '../types'

interface Receiver {
  action: string
  extra: string
  handler: (code: string) => void
}

const receivers = reactive(new Set<Receiver>())

/** What the test panel sends is taken for whatever broadcast somebody listens to. */
export function playBroadcast(code: string): void {
  for (const { handler } of [...receivers]) handler(code)
}

export const listeningActions = () => [...receivers].map(({ action }) => action)

export const scanner: Scanner = {
  view: defineAsyncComponent(() => import('./ScanView.vue')),
  async scan() {
    const { default: ScanView } = await import('./ScanView.vue')
    return new Promise((resolve) => {
      const place = document.body.appendChild(document.createElement('div'))
      const end = (code?: string) => {
        view.unmount()
        place.remove()
        resolve(code)
      }
      const view = createApp(ScanView, { closable: true, onScanned: end, onClosed: () => end() })
      view.mount(place)
    })
  },
  listen(action, extra, handler) {
    const receiver = { action, extra, handler }
    receivers.add(receiver)
    return () => receivers.delete(receiver)
  },
}
