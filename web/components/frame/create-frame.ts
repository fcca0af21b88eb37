/*
 * Builds the main frame as one reactive object to which each feature adds its state and methods,
 * so that features reach each other through it. A frame outside design mode also reads the user's
 * remembered choices before it is handed out.
 */
import { reactive } from 'vue'
import { useRouter } from 'vue-router'
import { createDialogs } from '@/components/dialogs/dialogs'
import { commands } from './commands'
import type { Frame, FrameFeature } from './frame'
import { leaving } from './leaving'
import { navigation } from './navigation'
import type { FrameOptions } from './options'
import { start } from './start'
import { tabs } from './tabs'
import { watch } from './watch'

const dialogs: FrameFeature<object> = (frame) =>
  createDialogs(frame, {
    keepsReload: true,
    asksAlways: false,
    wholeMeansFull: false,
    afterClose: () => (document.title = frame.title),
  })

const features: FrameFeature<object>[] = [tabs, start, navigation, commands, watch, dialogs]

/** For the setup of the component that shows the frame. */
export function createFrame(options: FrameOptions): Frame {
  const frame = reactive({ boot: '1', options, loginInfo: {} }) as Frame
  // A feature gets the frame while those after it are still missing, so it may call their methods
  // later but not while it is being built. On equal names the later feature wins.
  for (const feature of [...features, leaving(useRouter())]) Object.assign(frame, feature(frame))
  // The first paint knows them already.
  if (!options.design) frame.readChoices()
  return frame
}
