import { defineAsyncComponent } from 'vue'
import type { Device } from '../types'
import { bluetooth } from './bluetooth'
import { clock } from './clock'
import { database } from './database'
import { files } from './files'
import { media } from './media'
import { net } from './net'
import { phone } from './phone'
import { place } from './place'
import { push } from './push'
import { scanner } from './scanner'
import { signals } from './signals'
import { storage } from './storage'

/** The device layer of a browser: what it can do is real, the rest is played and set in the test panel. */
export const browser: Device = {
  storage,
  clock,
  net,
  files,
  media,
  scanner,
  bluetooth,
  database,
  place,
  push,
  signals,
  phone,
  testPanel: defineAsyncComponent(() => import('./TestPanel.vue')),
}
