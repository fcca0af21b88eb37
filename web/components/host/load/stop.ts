import { asMarkup } from '@/kit/escape'
import { toast } from '@/lib/messages'
import { failureText, TransportError } from '@/lib/request/failure'
import { isOutermost } from '@/lib/session-doubt'
import type { Host } from '../host'

export interface LoadState {
  /** Why the page can't be shown. */
  loadFault: string
  /** The fault is the connection's, so another try may do. */
  loadMayRetry: boolean
  /** Nobody is signed in, and strangers may not see the page. */
  loadNeedsUser: boolean
}

/** Ends a load before the form stands. With a fault the page says it; without one it stays as it is. */
export class LoadStop extends Error {
  constructor(
    readonly fault = '',
    readonly needsUser = false,
  ) {
    super(fault)
  }
}

/** Leaves for the page without a right. A dialog stays and says it, because the page around it may hold unsaved data. */
export function refuse({ options }: Host): never {
  if (!options.name) options.go('/err')
  throw new LoadStop('无权限')
}

/** A request whose answer is read later: it may fail before anybody waits for it. */
export function awaitedLater<Answer>(answer: Promise<Answer>): Promise<Answer> {
  answer.catch(() => undefined)
  return answer
}

/** Shows why a load has ended early. */
export function takeFailure(host: Host & LoadState, error: unknown): void {
  if (!host.scope.active) return
  if (!(error instanceof LoadStop)) console.error(error)
  const fault = error instanceof LoadStop ? error.fault : failureText(error)
  if (!fault) return
  // Once the form stands, it stays.
  if (host.visible) return toast.warning(asMarkup(fault))
  host.loadFault = fault
  host.loadMayRetry = error instanceof TransportError
  // The page around it has its user sign in again.
  host.loadNeedsUser = error instanceof LoadStop && error.needsUser && !host.options.name && isOutermost()
  host.formloading = false
}

/** Waits for a step of the load. Nothing follows once the form has gone. */
export async function whileActive<Result>(host: Host, step: Promise<Result> | Result): Promise<Result> {
  const result = await step
  if (!host.scope.active) throw new LoadStop()
  return result
}
