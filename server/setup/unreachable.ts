import { companyOf } from '../company/company'
import type { Db } from '../core/database'

/** Who can't sign in, because no text message reaches them: each in a line. */
export const unreachablePeople = (db: Db): string[] =>
  companyOf(db)
    .staff.people.filter(({ confirmsBySms, mobile }) => confirmsBySms && !mobile)
    .map(
      ({ code }) =>
        `"${code}" can't sign in: company/people.json says "confirmsBySms", but no "mobile" that the text message could go to`,
    )
