import { device } from '@shell/device'
import { store, stored } from './storage'

/**
 * Milliseconds that the company's clock is ahead of the phone's, which may be wrong or in another time zone. Without a
 * connection the last known distance holds.
 */
let ahead = Number(stored('clockahead')) || 0

/** The company's date and time, for whatever is compared with what the server has stored. */
export const companyTime = (): Date => new Date(device.clock.now().getTime() + ahead)

/** The server writes it as "2026-03-05 09:07:00". */
export function setCompanyTime(text: string): void {
  const distance = new Date(text.replaceAll('-', '/')).getTime() - device.clock.now().getTime()
  if (!Number.isFinite(distance)) return
  ahead = distance
  store('clockahead', ahead)
}
