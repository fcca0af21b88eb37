import { reactive } from 'vue'
import type { Scanner } from '../../types'

interface Receiver {
  action: string
  handler: (code: string) => void
}

const receivers = reactive(new Set<Receiver>())

/** What the test panel sends is taken for whatever broadcast somebody listens to. */
export function playBroadcast(code: string): void {
  for (const { handler } of [...receivers]) handler(code)
}

export const listeningActions = () => [...receivers].map(({ action }) => action)

export const listenToReader: Scanner['listen'] = (action, _extra, handler) => {
  const receiver = { action, handler }
  receivers.add(receiver)
  return () => receivers.delete(receiver)
}
