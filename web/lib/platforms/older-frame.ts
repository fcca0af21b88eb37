import { settings } from '../settings'

/** The page of an older main frame, as far as a form inside it has something to say. */
interface OlderFrame {
  /** Its list of tasks. */
  volist?: { reloadList?(): void }
  msg?(text: string): void
}

/** Has an older main frame around this page renew its list and close the form's window. False without one. */
export function finishInOlderFrame(text: string): boolean {
  try {
    const frame: Window & OlderFrame = window.parent
    const findWindow = windowsOf(frame)
    if (window.parent === window || frame.framehost || !(frame.volist || findWindow)) return false
    frame.volist?.reloadList?.()
    findWindow?.('userwindow')?.close()
    frame.msg?.(text)
    return true
  } catch {
    // A page of another origin stands around this one.
    return false
  }
}

type FindWindow = (id: string) => { close(): void } | undefined

function windowsOf(frame: Window): FindWindow | undefined {
  const names = settings().olderFrameWindows?.split('.') ?? []
  const last = names.pop()
  if (!last) return undefined
  const owner = names.reduce<unknown>((at, name) => memberOf(at, name), frame)
  const find = memberOf(owner, last)
  return typeof find === 'function' ? (id) => Reflect.apply(find, owner, [id]) : undefined
}

function memberOf(owner: unknown, name: string): unknown {
  return typeof owner === 'object' || typeof owner === 'function'
    ? Reflect.get(Object(owner), name)
    : undefined
}
