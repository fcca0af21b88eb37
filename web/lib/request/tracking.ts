import { nextTask } from '../next-task'

/** The requests that some code sends, and those that their callbacks send in turn. */
export interface RequestTracker {
  /** Counts every request that goes out while the work runs. */
  during(work: () => unknown): Promise<void>
  /** Ends when all that were counted are answered and their callbacks have run. */
  answered(): Promise<void>
  /** Counts no more. */
  stop(): void
}

type Listener = (answer: Promise<unknown>, isLoad: boolean) => void

const listeners = new Set<Listener>()

/** Shows the listener every request that goes out from now on. */
export const onRequest = (listener: Listener): void => void listeners.add(listener)

let isLoad = false

/** For requests that only ask for rows. */
export function asLoad<Answer>(send: () => Answer): Answer {
  isLoad = true
  try {
    return send()
  } finally {
    isLoad = false
  }
}

/** For whatever sends requests: shows one to the trackers. */
export function tracked<Answer>(answer: Promise<Answer>): Promise<Answer> {
  for (const listener of listeners) listener(answer, isLoad)
  return answer
}

/** Does some work, and tells whether a request went out meanwhile. */
export async function asksServer(work: () => unknown): Promise<boolean> {
  let hasAsked = false
  const note = () => void (hasAsked = true)
  listeners.add(note)
  try {
    await work()
  } finally {
    listeners.delete(note)
  }
  return hasAsked
}

export function trackRequests(): RequestTracker {
  const open: Promise<void>[] = []
  let isStopped = false
  const callbacks = () => during(nextTask)

  async function during(work: () => unknown): Promise<void> {
    const count: Listener = (answer) => {
      if (!isStopped) open.push(answer.then(callbacks, callbacks))
    }
    listeners.add(count)
    try {
      await work()
    } finally {
      listeners.delete(count)
    }
  }

  return {
    during,
    async answered() {
      while (open.length) await Promise.all(open.splice(0))
    },
    stop: () => void (isStopped = true),
  }
}
