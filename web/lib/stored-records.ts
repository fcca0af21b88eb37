/** Open lists hear that records of a model were stored, in this tab or another one. */
export function tellLists(model: string): void {
  const channel = new BroadcastChannel('records')
  channel.postMessage(model)
  channel.close()
}
