import { defineAsyncComponent } from 'vue'
import type { Scanner } from '../types'
import { showOverlay } from './overlay'

export const scanner: Scanner = {
  view: defineAsyncComponent(() => import('./ScanView.vue')),
  async scan() {
    const { default: ScanView } = await import('./ScanView.vue')
    return showOverlay(ScanView, 'onScanned', { closable: true })
  },
  // A page hears no broadcasts of the system around its browser.
  listen: () => () => undefined,
}
