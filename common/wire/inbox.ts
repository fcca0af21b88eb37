/** What the inbox's pages go by. The values are texts. */
export interface Urgency {
  bhold: string
  curgtype: string
  burgent: string
}

const is = (value: unknown, wanted = '') => String(value ?? '').trim() === wanted

/** A held and urgent task stands on both pages, unless its approver was urged. */
export const workPages = {
  normal: ({ bhold, curgtype, burgent }: Urgency) => !is(bhold, '1') && is(curgtype) && !is(burgent, '1'),
  urgent: ({ curgtype, burgent }: Urgency) => !is(curgtype) || is(burgent, '1'),
  held: ({ bhold, curgtype }: Urgency) => is(bhold, '1') && is(curgtype),
}

/** How many tasks there are, of which an answer may hold only the newest. Some servers don't tell. */
export interface WorkTotals {
  /** Those of the normal page, by data model. */
  groups: Record<string, number>
  urgent: number
  held: number
}
