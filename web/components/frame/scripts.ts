import { say } from '@common/sentence'
import { textOf } from '@/lib/format/text'
import { loadLate } from '@/lib/lazy-view'
import { toast } from '@/lib/messages'
import { failureText } from '@/lib/request/failure'
import { frameEvents, serverScript } from './events'
import type { Frame } from './frame'

/** Gives the frame what its own scripts, and those of its tabs, find on it. Drawing the frame needs none of that. */
export async function addLibrary(frame: Frame): Promise<void> {
  const { library } = await loadLate(() => import('@/lib/scripts/library'))
  if (Object.getPrototypeOf(frame) !== library) Object.setPrototypeOf(frame, library)
}

/** The compiler loads with the first script. */
async function loadCompiler(frame: Frame) {
  const [compiler] = await Promise.all([loadLate(() => import('@/lib/scripts/events')), addLibrary(frame)])
  return compiler
}

const owner = '主窗口'

/** Runs the server's main-window script. Whatever fails in it, the frame goes on. */
export async function runServerScript(frame: Frame, body: string): Promise<void> {
  const fail = (error: unknown) => {
    console.error('主窗口事件代码错误', error)
    toast.warning(say`主窗口事件代码错误:${failureText(error)}`)
  }
  try {
    const { compileEvent } = await loadCompiler(frame)
    await compileEvent(
      serverScript,
      { body },
      { owner, host: frame, onCompileError: fail, onError: fail },
    )?.()
  } catch (error) {
    fail(error)
  }
}

/** Gives a configured frame its `onload` and `userExit`. */
export async function addConfiguredScripts(frame: Frame): Promise<void> {
  const { config = {} } = frame.options
  if (!frameEvents.some(({ key }) => textOf(Reflect.get(config, key)).trim())) return
  const { compileEvents } = await loadCompiler(frame)
  Object.assign(frame, compileEvents(frameEvents, config, { owner, host: frame }))
}
