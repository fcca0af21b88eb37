import { phoneAround } from './phone-around'

/**
 * The platform around a page, as its address names it, is not around the browser's other tabs. A code from there that this
 * one has asked for comes to this one.
 */
const ofTab = ['mobiletype', 'wxasked']

/**
 * What pages in the phone app keep apart from the others of their browser: the app's language, the kind of account that
 * their address named, the way back to the function menu, and the look that belongs to the main frame.
 */
const ownInApp = [
  'zolva_lang',
  'zolva_langname',
  'wxfw',
  'menuid',
  'mobilemenu',
  'zolva_theme',
  'zolva_fontsize',
]

/** A packaged app has a browser of its own. */
const placeOf = (key: string): Storage =>
  ofTab.includes(key) || (ownInApp.includes(key) && phoneAround()) ? sessionStorage : localStorage

/**
 * The key-value store that all pages of the client share in one browser. Values are texts, records are kept as
 * JSON text, and an empty text means "not set".
 */
export const store = {
  get(key: string): string {
    return placeOf(key).getItem(key) ?? ''
  },
  set(key: string, value: unknown): void {
    placeOf(key).setItem(key, storedText(value))
  },
}

function storedText(value: unknown): string {
  if (value === null || value === undefined) return ''
  return typeof value === 'object' ? JSON.stringify(value) : String(value)
}
