/*
 * Brings the attendance tables into line with the company's file: members are built anew, while
 * groups and shifts keep their rows.
 */
import { companyOf } from '../company/company'
import type { Db } from '../core/database'
import { storeRow } from '../core/rows'

/** Who checks in, where and when. What is gone from the file stays for the check-ins that were made there. */
export function renewAttendance(db: Db): void {
  db.run('delete from attendance_members')
  // Closes all shifts first; those that the file still names are reopened below.
  db.run('update attendance_shifts set closed = 1')
  for (const group of companyOf(db).staff.attendance) {
    const { code, name, kind, latitude, longitude, distance = 0, photo = false, company = '' } = group
    const place = { latitude, longitude, distance }
    storeRow(db, 'attendance_groups', { code }, { name, kind, ...place, photo: Number(photo) })
    // An empty company takes in the inner people of all companies.
    db.run(
      `insert into attendance_members (grp, person)
       select ?, p.code from people p join departments d on d.code = p.department
       where p.kind = 'inner' and ? in ('', d.company)`,
      ...[code, company],
    )
    for (const shift of group.shifts ?? []) {
      const known = 'update attendance_shifts set closed = 0 where grp = ? and begins = ? and ends = ?'
      // Inserts only where no known shift was reopened, so unchanged hours keep their row and id.
      if (!db.run(known, code, ...shift).changes)
        db.run('insert into attendance_shifts (grp, begins, ends) values (?, ?, ?)', code, ...shift)
    }
  }
}
