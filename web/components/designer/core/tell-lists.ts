import { onScopeDispose } from 'vue'

/** Open lists of designs hear that one was stored, as those of records do when a record is. */
export function tellLists(): void {
  const channel = new BroadcastChannel('records')
  channel.postMessage('design')
  channel.close()
}

/** Runs whenever something of the designers' was stored, here or in another tab, until the component goes. */
export function onDesignStored(run: () => void): void {
  const channel = new BroadcastChannel('records')
  channel.onmessage = ({ data }) => data === 'design' && run()
  onScopeDispose(() => channel.close())
}
