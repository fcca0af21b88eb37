import '../kit/theme/index.css'
// It notes the path that the page was opened with.
import '../lib/page/address'
import { createApp } from 'vue'
import { dialogDrag } from '../kit/directives'
import { documentTitle } from '../lib/brand'
import { installNumberRule } from '../lib/format/numbers'
import { installTextOperations } from '../lib/format/text'
import { lazyView } from '../lib/lazy-view'
import { provideStatusControl } from '../lib/status-control'
import { tellFailure } from '../lib/tell-failure'
import { getLang } from '../lib/translation'
import { tellCutPaste } from '../lib/typing'
import { BackButton } from './back-button'
import { makePageSettings } from './page-settings'
import Root from './Root.vue'
import { buildRouter } from './router'

makePageSettings()
installNumberRule()
installTextOperations()
addEventListener('paste', tellCutPaste)

const router = buildRouter()
const backButton = new BackButton(router)
provideStatusControl(backButton)

const app = createApp(Root, { backButton })
app.use(router)
app.component(
  'chart',
  lazyView(() => import('../kit/chart/Chart.vue')),
)
app.directive('title', { mounted: () => void (document.title = documentTitle) })
app.directive('dialogDrag', dialogDrag)

// The placeholder stays until the page's own code is here, and says so when it can't be had.
const holder = document.getElementById('app')
router.isReady().then(
  () => {
    holder?.removeAttribute('id')
    app.mount(holder ?? document.body)
    router.onError((error) => tellFailure(error, 5))
  },
  (error: unknown) => {
    console.error(error)
    const note = holder?.firstElementChild
    if (note) note.textContent = getLang('页面加载失败，请检查网络后刷新页面')
    note?.removeAttribute('hidden')
  },
)
