import type { Db } from '../core/database'
import { timeOf } from '../core/dates'
import { refuse, type User } from '../core/operation'

/** What stands in place of a data model for the photos of check-ins. */
export const attendanceModel = 'bs_location'

const day = 86_400_000

/** A check-in may be sent again with a further photo or another remark until a day after it came. */
export const isOpenFor = (received: string, now: Date): boolean =>
  received >= timeOf(new Date(now.getTime() - day))

/** Photos are filed under the key that the phone made up for a check-in, and are their maker's. */
export const attendanceFiles = {
  checkReader(db: Db, user: User, key: string): void {
    const isOthers =
      db.has('select 1 from check_ins where file_key = ? and person <> ?', key, user.code) ||
      db.has(
        'select 1 from files where model = ? and record_key = ? and maker <> ?',
        attendanceModel,
        key,
        user.code,
      )
    if (isOthers) refuse('只有打卡人可以使用这些照片')
  },

  checkWriter(db: Db, user: User, key: string): void {
    if (!key) refuse('没有指明照片所属的打卡')
    this.checkReader(db, user, key)
    const received = db.value('select received from check_ins where file_key = ?', key)
    if (received && !isOpenFor(received, new Date())) refuse('打卡已保存，照片不能修改')
  },

  checkRemover(db: Db, user: User, key: string): void {
    this.checkWriter(db, user, key)
    if (db.has('select 1 from check_ins where file_key = ?', key)) refuse('打卡已保存，照片不能修改')
  },
}
