/** Open lists of designs hear that one was stored, as those of records do when a record is. */
export function tellLists(): void {
  const channel = new BroadcastChannel('records')
  channel.postMessage('design')
  channel.close()
}
