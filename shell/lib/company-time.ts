import { device } from '@shell/device'

/** Milliseconds that the company's clock is ahead of the phone's, which may be wrong or in another time zone. */
let ahead = 0

/** The company's date and time at a moment of the phone's clock, for whatever is compared with what the server has stored. */
export const companyTime = (at = device.clock.now()): Date => new Date(at.getTime() + ahead)

/** The server writes it as "2026-03-05 09:07:00". */
export function setCompanyTime(text: string): void {
  const distance = new Date(text.replaceAll('-', '/')).getTime() - device.clock.now().getTime()
  if (Number.isFinite(distance)) ahead = distance
}
