import type { Db } from '../core/database'

export interface AttendanceGroup {
  code: string
  name: string
  kind: string
  latitude: number
  longitude: number
  distance?: number
  photo?: boolean
  /** Whose people belong to it; everybody without it. */
  company?: string
  shifts?: [begins: string, ends: string][]
}

export function fillAttendance(db: Db, groups: AttendanceGroup[]): void {
  for (const group of groups) {
    const { code, name, kind, latitude, longitude, distance = 0, photo = false, company = '' } = group
    db.run(
      `insert into attendance_groups (code, name, kind, latitude, longitude, distance, photo)
       values (?, ?, ?, ?, ?, ?, ?)`,
      code,
      name,
      kind,
      latitude,
      longitude,
      distance,
      Number(photo),
    )
    db.run(
      `insert into attendance_members (grp, person)
       select ?, p.code from people p join departments d on d.code = p.department
       where p.kind = 'inner' and ? in ('', d.company)`,
      code,
      company,
    )
    for (const [begins, ends] of group.shifts ?? []) {
      db.run('insert into attendance_shifts (grp, begins, ends) values (?, ?, ?)', code, begins, ends)
    }
  }
}
