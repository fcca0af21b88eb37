import type { UserState } from '@common/wire/account'
import { alertBox } from '@/lib/messages'
import { followUserStamp } from '@/lib/session'

/**
 * Lets an outermost page follow its user. Where they work for another company now, because they have switched in another
 * window or were moved, this page still shows the former, until nothing is lost by loading it again. The first company told
 * is the one that it shows.
 */
export function userFollower(holdsUnsaved: () => boolean): (state?: UserState) => void {
  let shown = ''
  let told = ''

  function followCompany(company = ''): void {
    shown ||= company
    if (!company || company === shown) return
    if (!holdsUnsaved()) return location.reload()
    if (company !== told) void alertBox('您所在的组织已变更，本窗口新增的内容属于新的组织')
    told = company
  }

  return ({ corpcode, userstamp } = {}) => {
    followCompany(corpcode)
    followUserStamp(userstamp)
  }
}
