import { createApp, watchEffect } from 'vue'
import '@shell/kit/theme.css'
import { device } from '@shell/device'
import { leaveWordKeys, tapWithKeys } from '@shell/kit/keyboard'
import { startPages } from '@shell/kit/pages/stack'
import { translateVant } from '@shell/kit/vant-texts'
import { firstTranslations, getLang, language } from '@shell/lib/language'
import { followCheckIns } from '@shell/pages/attendance/outbox'
import { followKeptFiles } from '@shell/pages/webshow/kept-files'
import App from './App.vue'
import { followApp } from './lifecycle'
import { pageTable, tabTable } from './page-table'

// Swipes and pulls are read from touches alone.
if (!('ontouchstart' in window)) void import('@vant/touch-emulator')
leaveWordKeys()
tapWithKeys()
translateVant()
device.translateBy(getLang)

await firstTranslations()
// What reads the page aloud has a voice for each language.
watchEffect(() => (document.documentElement.lang = language.value === 'zh' ? 'zh-CN' : 'en'))

startPages(pageTable, tabTable, 'pages/home')
createApp(App).mount('#app')
followApp()
followCheckIns()
followKeptFiles()

// All other code arrives while nobody waits, so that it works without a connection too.
const idle = window.requestIdleCallback ?? ((work: () => void) => setTimeout(work, 2000))
idle(() => {
  for (const { component } of Object.values(pageTable)) void component().catch(() => undefined)
  void device.loadParts()
})
