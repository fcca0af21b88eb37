import { onScopeDispose } from 'vue'
import type { Script } from '@/lib/scripts/compile'
import type { Host } from './host'
import { isShown } from './visibility'

declare global {
  interface Window {
    /** Called with each code by the page around a hand-held scanner's browser. */
    getScan1?: (barcode: string) => void
  }
}

/** Living forms that take scanned codes, the newest last. */
const takers: { host: Host; onScan: Script }[] = []

/** Scanned codes go to the newest such form on the screen, until it goes. */
export function enterScanner(host: Host, onScan: Script): void {
  const taker = { host, onScan }
  takers.push(taker)
  window.getScan1 = (barcode) =>
    void takers
      .filter((entry) => isShown(entry.host))
      .at(-1)
      ?.onScan(barcode)
  host.scope.run(() =>
    onScopeDispose(() => {
      takers.splice(takers.indexOf(taker), 1)
      if (!takers.length) delete window.getScan1
    }),
  )
}
