import '../kit/theme/index.css'
import { createApp, defineAsyncComponent } from 'vue'
import { dialogDrag } from '../kit/directives'
import { notePath } from '../lib/address'
import { documentTitle } from '../lib/brand'
import { installNumberRule } from '../lib/format/numbers'
import { installTextOperations } from '../lib/format/text'
import { standBy, standbyAddress, standDown } from '../lib/page/standby'
import { failureText } from '../lib/request/failure'
import { provideStatusControl } from '../lib/status-control'
import { BackButton } from './back-button'
import { makePageSettings } from './page-settings'
import Root from './Root.vue'
import { buildRouter } from './router'
import { loadAhead } from './routes'
import { loadCommonSheets } from './theme'

installNumberRule()
installTextOperations()

if (location.hash === standbyAddress) prepare().catch(standDown)
else void start()

/** Most tabs show a form. */
async function prepare(): Promise<void> {
  await loadAhead('/show')
  loadCommonSheets()
  standBy(start)
  const { usualParts } = await import('../components/formshow')
  for (const load of usualParts) if (window.startPage) await load()
}

async function start(): Promise<void> {
  notePath()
  makePageSettings()

  const router = buildRouter()
  const backButton = new BackButton(router)
  provideStatusControl(backButton)

  const app = createApp(Root, { backButton })
  app.use(router)
  app.component(
    'chart',
    defineAsyncComponent(() => import('../kit/chart/Chart.vue')),
  )
  app.directive('title', { mounted: () => void (document.title = documentTitle) })
  app.directive('dialogDrag', dialogDrag)

  // The placeholder stays until the page's own code is here, and says so when it can't be had.
  const holder = document.getElementById('app')
  await router.isReady().then(
    () => {
      holder?.removeAttribute('id')
      app.mount(holder ?? document.body)
    },
    (error: unknown) => {
      console.error(error)
      const note = holder?.firstElementChild
      if (note) note.textContent = failureText(error)
      note?.removeAttribute('hidden')
    },
  )
}
