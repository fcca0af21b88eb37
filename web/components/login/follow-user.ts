import type { UserState } from '@common/wire/account'
import { followUserStamp } from '@/lib/session'

/**
 * Lets an outermost page follow its user. Where they work for another company now, because they have switched in another
 * window or were moved, this page still shows the former, until nothing is lost by loading it again. The first company told
 * is the one that it shows.
 */
export function userFollower(holdsUnsaved: () => boolean): (state?: UserState) => void {
  let shown = ''

  return ({ corpcode = '', userstamp } = {}) => {
    shown ||= corpcode
    if (corpcode && corpcode !== shown && !holdsUnsaved()) return location.reload()
    followUserStamp(userstamp)
  }
}
