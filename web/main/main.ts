/*
 * Brings the client up. Listeners and kit-wide rules are installed first; then the address decides
 * whether the page starts at once or stands by with the form page's code and the common sheets
 * fetched ahead. Starting makes the page-wide settings, builds the router on top of them, and
 * mounts the app once the first route is ready. Until then the entry page's placeholder stays, and
 * a first route that fails ends in a message on it.
 */
import '@/kit/theme/index.css'
import { createApp } from 'vue'
import { isOutdated } from '@common/late-code'
import { followPresses } from '@/kit/after-click'
import { dialogDrag } from '@/kit/directives'
import { keepEscapes } from '@/kit/escape-key'
import { panels } from '@/kit/fields/drop'
import { followHands } from '@/kit/fields/hands'
import { keepSecondClicks } from '@/kit/second-click'
import { useBackButton } from '@/lib/back-entry'
import { documentTitle } from '@/lib/brand'
import { installNumberRule } from '@/lib/format/numbers'
import { installTextOperations } from '@/lib/format/text'
import { followPictures } from '@/lib/late-pictures'
import { lazyView, loadLate } from '@/lib/lazy-view'
import { notePath } from '@/lib/page/address'
import { standBy, standbyAddress, standDown } from '@/lib/page/standby'
import { isPhoneView } from '@/lib/phone-around'
import { failureText } from '@/lib/request/failure'
import { hearLateFaults, tellLateFault } from '@/lib/scripts/late-faults'
import { provideStatusControl } from '@/lib/status-control'
import { tellFailure } from '@/lib/tell-failure'
import { getLang } from '@/lib/translation'
import { tellCut } from '@/lib/typing'
import { BackButton } from './back-button'
import { makePageSettings } from './page-settings'
import Root from './Root.vue'
import { buildRouter } from './router'
import { preloadPage } from './routes'
import { loadCommonSheets } from './theme'

keepSecondClicks()
followPresses()
followHands()
keepEscapes()
panels.useBackButton = useBackButton
installNumberRule()
installTextOperations()
addEventListener('beforeinput', tellCut)
addEventListener('compositionend', tellCut)
hearLateFaults()
followPictures()

if (location.hash === standbyAddress) prepare().catch(standDown)
else void start()

/** Most tabs show a form. */
async function prepare(): Promise<void> {
  // The promise is kept by path, so the route of "/show" later gets this same load instead of
  // importing again.
  await preloadPage('/show')
  loadCommonSheets()
  standBy(start)
  const { preloadedParts } = await import('@/components/formshow')
  // Asked again before each part: once `startPage` is gone, the remaining parts are not fetched
  // from here.
  for (const load of preloadedParts) if (window.startPage) await load()
}

async function start(): Promise<void> {
  // Without its key the client can ask the server for nothing.
  if (!window.zolvaSettings) return giveUp('settings.js is missing')
  notePath()
  // May wait for the user to accept another server; no route is opened before that.
  await makePageSettings()

  const router = buildRouter()
  const backButton = new BackButton(router)
  provideStatusControl(backButton)
  if (isPhoneView())
    void loadLate(() => import('@/lib/phone-page')).then(({ standInPhone }) => standInPhone(backButton))

  const app = createApp(Root, { backButton })
  // With a handler set, Vue no longer logs these errors itself, hence the `console.error`.
  app.config.errorHandler = (error) => {
    console.error(error)
    tellLateFault(error)
  }
  // Installing the router begins the first navigation, which `isReady` below waits for.
  app.use(router)
  app.component(
    'chart',
    lazyView(() => import('@/kit/chart/TemplateChart.vue')),
  )
  app.directive('title', { mounted: () => void (document.title = documentTitle) })
  app.directive('dialogDrag', dialogDrag)

  // The placeholder stays until the page's own code is here, and says so when it can't be had.
  const holder = document.getElementById('app')
  // `giveUp` hears only of a failed first navigation, not of an error in mounting. `onError` is
  // added after success, so that first failure isn't told twice.
  await router.isReady().then(() => {
    holder?.removeAttribute('id')
    app.mount(holder ?? document.body)
    router.onError((error) => tellFailure(error, 'failure'))
  }, giveUp)
}

/** Says on the entry page's placeholder that the page can't be had. */
function giveUp(error: unknown): void {
  console.error(error)
  // Reloads once at most: after a reload the type is "reload", and the same error goes on to the
  // message instead of looping.
  const [start] = performance.getEntriesByType('navigation') as PerformanceNavigationTiming[]
  // A page that stood by may be older than the client that the server has by now.
  if (isOutdated(error) && start?.type !== 'reload') return location.reload()
  const note = document.getElementById('app')?.firstElementChild
  if (note)
    note.textContent = getLang(isOutdated(error) ? failureText(error) : '页面加载失败，请检查网络后刷新页面')
  note?.removeAttribute('hidden')
  // There is nothing yet that could get lost.
  addEventListener('online', () => location.reload(), { once: true })
}
