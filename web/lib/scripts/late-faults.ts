import { say } from '@common/sentence'
import { toast } from '../messages'
import { failureText } from '../request/failure'

/** How the browser's stacks name a stored script: by the address that `compileScript` gives it. */
const scriptAddress = /scripts\/(\S*?)\.js:\d/

/**
 * Tells the user what a stored script has thrown after its call was over: in a timer, in a callback, in a promise that
 * it didn't wait for. All other errors are left to the console.
 */
export function tellLateFault(error: unknown): void {
  const [, address] = scriptAddress.exec((error instanceof Error && error.stack) || '') ?? []
  if (address === undefined) return
  const end = address.lastIndexOf('/')
  const [owner, name] = [address.slice(0, end), address.slice(end + 1)].map(decodeURIComponent)
  tellThrown(owner ?? '', name ?? '', error)
}

/** Tells the user what a stored script has thrown. */
export function tellThrown(owner: string, name: string, error: unknown): void {
  toast.warning(say`脚本[${owner} ${name}]执行错误:${failureText(error)}`)
}

export function hearLateFaults(): void {
  addEventListener('error', ({ error }) => tellLateFault(error))
  addEventListener('unhandledrejection', ({ reason }) => tellLateFault(reason))
}
