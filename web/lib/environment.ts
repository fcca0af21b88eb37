import { onScopeDispose, ref, type Ref } from 'vue'
import { isInApp } from './phone-around'
import { settings } from './settings'
import { store } from './store'

/** The program around the page: WeChat, Feishu, the phone app, DingTalk, or a plain browser. */
export type MobileType = 'wx' | 'fs' | 'app' | 'dd' | ''

export type ScreenSize = 'xs' | 'sm' | 'lg' | 'xl'

/** Of messaging platforms, as addresses name them. Earlier versions stored "app" too, for all pages of the browser. */
const storedNames: Record<string, MobileType> = { micromessenger: 'wx', fs: 'fs' }

/** What each program puts into the identification of its browser, in lower case. */
const browserMarks: [mark: string, type: MobileType][] = [
  ['feishu', 'fs'],
  ['dingtalk', 'dd'],
  ['micromessenger', 'wx'],
]

/**
 * The phone app is asked for around the page itself: the same browser shows pages without it. Of messaging platforms, what an
 * address said once in the tab wins over what the browser says of itself.
 */
export function mobiletype(): MobileType {
  if (isInApp()) return 'app'
  return storedNames[store.get('mobiletype')] ?? browserType()
}

export function browserType(): MobileType {
  const browser = navigator.userAgent.toLowerCase()
  const { fakePlatform } = settings()
  return browserMarks.find(([mark, type]) => type === fakePlatform || browser.includes(mark))?.[1] ?? ''
}

/** How files are uploaded. Feishu has no upload path of its own and takes the browser's. */
export function uploadtype(): Exclude<MobileType, 'fs'> {
  const type = mobiletype()
  return type === 'fs' ? '' : type
}

/** No value where the browser is neither an iOS nor an Android one. */
export function isIOS(): boolean | undefined {
  const browser = navigator.userAgent
  if (/\(i[^;]+;( U;)? CPU.+Mac OS X/.test(browser)) return true
  return /Android|Adr/.test(browser) ? false : undefined
}

export function screenWidth(): number {
  return document.documentElement.clientWidth
}

export function screenHeight(): number {
  return document.documentElement.clientHeight
}

export function screenSize(): ScreenSize {
  const width = screenWidth()
  if (width < 768) return 'xs'
  if (width < 992) return 'sm'
  return width < 1200 ? 'lg' : 'xl'
}

/** Whether the page takes its mobile layout. */
export function bMobile(): boolean {
  return screenWidth() < 992
}

/** The same for what changes its layout when a tablet is turned or a window widened, as long as the caller's scope lives. */
export function followMobile(): Ref<boolean> {
  const isMobile = ref(bMobile())
  const follow = () => {
    // A page in a hidden frame has no width.
    if (screenWidth()) isMobile.value = bMobile()
  }
  addEventListener('resize', follow)
  onScopeDispose(() => removeEventListener('resize', follow))
  return isMobile
}

export function mobileRowCss(): string {
  return bMobile() ? 'el-row-mobile' : ''
}
