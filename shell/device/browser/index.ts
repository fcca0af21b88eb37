import type { Device } from '../types'
import { bluetooth } from './bluetooth'
import { clock } from './clock'
import { database } from './database'
import { files } from './files'
import { translateBy } from './language'
import { media } from './media'
import { net } from './net'
import { loadParts } from './parts'
import { phone } from './phone'
import { place } from './place'
import { playOver } from './played'
import { push } from './push'
import { scanner } from './scanner'
import { signals } from './signals'
import { storage } from './storage'
import { isTestMode } from './test-mode'

const real: Device = {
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
  loadParts,
  translateBy,
}

/** The device layer of a browser. What a browser can't do fails or stays away; only testers have it played. */
export const browser = isTestMode ? playOver(real) : real
