/*
 * Passes codes from the device's scanner to the page's callback between a show and the next hide,
 * provided that a scan action is stored.
 */
import { onScopeDispose } from 'vue'
import { say, typed } from '@common/sentence'
import { device, type Stop } from '@shell/device'
import type { Page } from '@shell/kit/pages'
import { getLang } from '@shell/lib/language'
import { stored } from '@shell/lib/storage'
import { toast } from '@shell/lib/toast'

/** Listens to the reader of a work phone while the page is in view. */
export function useHardwareScanner({ onShow, onHide }: Page, scanned: (code: string) => void): void {
  let stop: Stop | undefined
  const end = () => {
    stop?.()
    stop = undefined
  }
  onShow(() => {
    // Two shows in a row would otherwise leave two listeners, and each code would arrive twice.
    end()
    const action = stored('scanaction')
    if (!action) return
    stop = device.scanner.listen(action, stored('scanlabel'), (code) => {
      if (stored('devtype') === 'dev') toast.note(getLang(say`扫码结果:${typed(code)}`))
      scanned(code)
    })
  })
  onHide(end)
  onScopeDispose(end)
}
