import { onScopeDispose, type Ref } from 'vue'
import { device } from '@shell/device'
import { useEvent } from '@shell/lib/events'
import { stored } from '@shell/lib/storage'
import { tellFailure, toast } from '@shell/lib/toast'
import { createPrinter } from './printer'
import { noBluetooth, PrinterError } from './steps'

/** What printing has to know of the page that prints. */
interface PrintingPage {
  isShown: Readonly<Ref<boolean>>
  onHide(work: () => unknown): void
}

/**
 * Prints labels of CPCL command text on the stored printer. `choosePrinter` opens the printer page, when there is no
 * printer or it doesn't answer.
 */
export function useLabelPrinter(page: PrintingPage, choosePrinter: () => void) {
  const printer = createPrinter()
  let deviceId = stored('deviceId')
  useEvent('printinfoset', () => (deviceId = stored('deviceId')))
  page.onHide(printer.close)
  onScopeDispose(printer.close)

  async function doPrintData(label: unknown): Promise<void> {
    if (!device.bluetooth.isAvailable()) return toast.failure(noBluetooth)
    if (printer.isConnecting()) return toast.note('正在打印，请稍后')
    toast.note('开始打印')
    if (!deviceId) return choosePrinter()
    await printer.print(deviceId, String(label)).catch(tell)
  }

  function tell(error: unknown): void {
    const step = error instanceof PrinterError ? error.step : ''
    tellFailure(error)
    // Whoever has left the page meanwhile is not led away from where they are.
    if (step !== 'write' && page.isShown.value) choosePrinter()
  }

  return { doPrintData }
}
