import { createApp } from 'vue'
import '@shell/kit/theme.css'
import { tapWithKeys } from '@shell/kit/keyboard'
import { startPages } from '@shell/kit/pages/stack'
import { translateVant } from '@shell/kit/vant-texts'
import { followOutbox } from '@shell/pages/attendance/outbox'
import App from './App.vue'
import { followApp } from './lifecycle'
import { pageTable, tabTable } from './page-table'

// Swipes and pulls are read from touches alone.
if (!('ontouchstart' in window)) void import('@vant/touch-emulator')
tapWithKeys()
translateVant()

startPages(pageTable, tabTable, 'pages/home')
createApp(App).mount('#app')
followApp()
followOutbox()

// The other pages' code arrives while nobody waits, so that they open without a connection too.
const idle = window.requestIdleCallback ?? ((work: () => void) => setTimeout(work, 2000))
idle(() => Object.values(pageTable).forEach((entry) => void entry.component().catch(() => undefined)))
