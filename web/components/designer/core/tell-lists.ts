import { onScopeDispose } from 'vue'
import * as records from '@/lib/stored-records'

/** Open lists of designs hear that one was stored, as those of records do when a record is. */
export const tellLists = (): void => records.tellLists('design')

/** Runs whenever something of the designers' was stored, here or in another tab, until the component goes. */
export function onDesignStored(run: () => void): void {
  const channel = new BroadcastChannel('records')
  channel.onmessage = ({ data }) => data === 'design' && run()
  onScopeDispose(() => channel.close())
}
