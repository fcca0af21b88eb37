/** The phone's Back button as dialogs and scripts use it; the client's start-up provides it. */
export interface StatusControl {
  setMobile(flag: boolean): void
  addListenerAppBack(id: string, handler: () => void): void
  changeHistoryState(id: string): Promise<void>
  popStack(flag: boolean): void
  appBack(): void
  emptyBackListener(): void
}

let current: StatusControl | undefined

export function provideStatusControl(control: StatusControl): void {
  current = control
}

export function statusControl(): StatusControl {
  if (!current) throw new Error('The client has not started yet')
  return current
}
