import { alertBox, error as tell } from '@/lib/messages'
import { failureText } from '@/lib/request/failure'
import type { Script, ScriptSource } from '@/lib/scripts/compile'
import { asMarkup } from '@/kit/escape'
import type { FrameConfig } from './config'
import type { Frame } from './frame'

type FrameScript = Pick<ScriptSource, 'name' | 'body' | 'onCompileError' | 'onError'>

/** Makes a stored text an operation of the frame. What scripts find on `this` loads with the first one. */
async function frameScript(frame: Frame, source: FrameScript): Promise<Script | undefined> {
  const [{ compileScript }, { library }] = await Promise.all([
    import('@/lib/scripts/compile'),
    import('@/lib/scripts/library'),
  ])
  if (Object.getPrototypeOf(frame) !== library) Object.setPrototypeOf(frame, library)
  return compileScript({ owner: '主窗口', async: true, host: frame, ...source })
}

/** Runs the server's main-window script. Whatever fails in it, the frame goes on. */
export async function runServerScript(frame: Frame, body: string): Promise<void> {
  const fail = (error: unknown) => {
    console.error('主窗口事件代码错误', error)
    tell('主窗口事件代码错误:' + asMarkup(failureText(error)))
  }
  try {
    const script = await frameScript(frame, { name: 'indexfun', body, onCompileError: fail, onError: fail })
    await script?.()
  } catch (error) {
    fail(error)
  }
}

const configuredScripts = [
  { field: 'loadevent', name: 'onload', fault: '自定义加载后事件错误：' },
  { field: 'exitevent', name: 'userExit', fault: '自定义退出后事件错误：' },
] as const satisfies { field: keyof FrameConfig; name: keyof Frame; fault: string }[]

/** Gives a configured frame its `onload` and `userExit`. */
export async function addConfiguredScripts(frame: Frame): Promise<void> {
  for (const { field, name, fault } of configuredScripts) {
    const body = frame.options.config?.[field]
    if (!body?.trim()) continue
    const onCompileError = ({ message }: Error) => void alertBox(fault + message)
    const script = await frameScript(frame, { name, body, onCompileError })
    if (script) frame[name] = script
  }
}
