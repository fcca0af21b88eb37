/*
 * The camera view and the barcode detector both come by dynamic import; scan awaits the same
 * loader as the async component, then hands the view to the overlay.
 */
import { defineAsyncComponent } from 'vue'
import type { Scanner } from '../types'
import { showOverlay } from './overlay'
import { part } from './parts'

const loadView = part(() => import('./ScanView.vue'))
export const loadDetector = part(async () => (await import('./barcodes')).startDetector(), true)

export const scanner: Scanner = {
  view: defineAsyncComponent(loadView),
  async scan() {
    const { default: ScanView } = await loadView()
    return showOverlay(ScanView, 'onScanned', { closable: true })
  },
  // A page hears no broadcasts of the system around its browser.
  listen: () => () => undefined,
}
