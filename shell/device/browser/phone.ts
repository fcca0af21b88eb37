import type { Phone } from '../types'

const system = systemOf(navigator.userAgent)

export const phone: Phone = {
  brand: 'Browser',
  model: system,
  system,
  language: navigator.language,
  appVersion: import.meta.env.APP_VERSION ?? '',
  async copy(text) {
    if (navigator.clipboard) return navigator.clipboard.writeText(text)
    // Pages without https have no clipboard of their own.
    const field = Object.assign(document.createElement('textarea'), { value: text })
    document.body.append(field)
    field.select()
    const isCopied = document.execCommand('copy')
    field.remove()
    if (!isCopied) throw new Error('The clipboard is closed to this page')
  },
  dial(number) {
    location.href = 'tel:' + encodeURIComponent(number)
  },
  lockOrientation(orientation) {
    const lockable = screen.orientation as { lock?: (to: string) => Promise<void> } | undefined
    void lockable?.lock?.(orientation).catch(() => undefined)
  },
  restart: () => location.reload(),
  quit() {
    // Only the user closes a browser's tab; the page stack goes back to the page before the app.
  },
  isForeground: () => document.visibilityState === 'visible',
  onForegroundChange(handler) {
    const tell = () => handler(phone.isForeground())
    document.addEventListener('visibilitychange', tell)
    return () => document.removeEventListener('visibilitychange', tell)
  },
  explainPermissions() {
    // The browser asks in its own words.
  },
}

function systemOf(agent: string): string {
  if (/iPhone|iPad/.test(agent)) return 'ios'
  return /Android|Mac|Windows/.exec(agent)?.[0].toLowerCase().replace('mac', 'macos') ?? 'linux'
}
