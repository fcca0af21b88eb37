/*
 * Tells the phone its user's attendance groups and shifts, takes check-ins and lists them by day.
 * Verifying and saving both go through readCheckIn, which turns the loose record into a checked
 * row or refuses it, and then look for a stored check-in with the same file key. A known key can
 * bring a new remark; a new one has its time checked and, when saving, its photo too before the
 * row is inserted. The file key also ties a check-in to its photos, which are filed under it
 * beforehand where the group asks for one.
 */
import type { CheckRow } from '../../common/wire/phone'
import { readDate } from '../../common/read-date'
import { say } from '../../common/sentence'
import { textOf } from '../core/call'
import type { Db } from '../core/database'
import { dayOf, timeOf } from '../core/dates'
import { day } from '../core/fields'
import { operation, record, refuse, remark, reply, required, text, type User } from '../core/operation'
import { countWritten } from '../core/quota'
import { insertRow } from '../core/rows'
import { checkSelf } from '../core/self'
import { attendanceModel, isOpenFor } from './attendance-files'

interface Group {
  code: string
  name: string
  /** "01": at a place and by shifts; "02": anywhere, at any time. */
  kind: string
  latitude: number
  longitude: number
  distance: number
  /**
   * Zero where a check-in needs no photo.
   */
  photo: number
}

interface Shift {
  id: number
  grp: string
  /**
   * Hours and minutes, like "ends": the seconds are added when they are sent to the phone.
   */
  begins: string
  ends: string
}

const free = '02'

type CheckIn = ReturnType<typeof readCheckIn>

interface StoredCheckIn {
  person: string
  remark: string
  created: string
  received: string
}

const sentCheckIn = { fields: { data: record }, right: 'user' } as const

export const attendanceOperations = [
  operation(
    'sysrun_getckgroup',
    { fields: { usercode: text }, right: 'user' },
    ({ usercode }, { db, user, now }) => {
      checkSelf(user, usercode)
      const groups = groupsOf(db, user)
      // Shifts go out as one flat list, each with the code of its group, and with their hours set
      // on today's date.
      return reply({
        result: groups.map(({ code, name, kind, latitude, longitude, distance, photo }) => ({
          id: code,
          cckname: name,
          cckcode: code,
          ccktype: kind,
          ila: latitude,
          iln: longitude,
          idistance: distance,
          bphoto: String(photo),
        })),
        result1: groups.flatMap((group) =>
          shiftsOf(db, group).map(({ id, begins, ends }) => ({
            bs_checkgrouptime_id: group.code,
            bs_checkgrouptime_autoid: String(id),
            dbegin: `${dayOf(now)} ${begins}:00`,
            dend: `${dayOf(now)} ${ends}:00`,
          })),
        ),
      })
    },
  ),

  operation('sysrun_verifycheck', sentCheckIn, ({ data }, { db, user, now }) => {
    const sent = readCheckIn(db, user, data)
    // The limits of time hold for new check-ins; a stored one may be verified again however old it
    // is.
    if (!findStored(db, user, sent)) timeOfCheckIn(sent, now)
  }),

  operation('sysrun_savecheck', { ...sentCheckIn, changes: 'again' }, ({ data }, { db, user, now }) => {
    const sent = readCheckIn(db, user, data)
    const stored = findStored(db, user, sent)
    // Comes before the checks of time and photo, so that a repeat after a lost answer succeeds
    // even when its time has meanwhile become too old.
    if (stored) return bringUpToDate(db, stored, sent, now)
    const created = timeOfCheckIn(sent, now)
    const { file_key, address, remark, result } = sent.row
    const hasPhoto = db.has(
      'select 1 from files where model = ? and record_key = ? and maker = ?',
      ...[attendanceModel, file_key, user.code],
    )
    if (sent.group.photo && !hasPhoto) refuse('请进行定位拍照')
    // Bytes rather than characters: the remark "到岗" counts 6, not 2.
    countWritten(user.code, now, Buffer.byteLength(file_key + address + remark + result))
    // "created" is when the user checked in, "received" when it arrived here. Later corrections
    // are limited by the second.
    insertRow(db, 'check_ins', { ...sent.row, person: user.code, created, received: timeOf(now) })
  }),

  operation(
    'sysrun_getcheck',
    { fields: { begin: day, end: day, opercode: text, workcode: text }, right: 'user' },
    ({ begin, end, opercode, workcode }, { db, user, businessDate }) => {
      checkSelf(user, opercode)
      // In the order of the placeholders below. A begin without an end means that single day, and
      // neither means the business date.
      const range = [user.code, begin || businessDate, end || begin || businessDate, workcode]
      // Times are compared as text: "2026-03-02 23:59:59" sorts before "2026-03-02 24", so the
      // last day is included whole. An empty work code fits every group.
      const own = "c.person = ? and c.created >= ? and c.created < ? || ' 24' and ? in ('', c.grp)"
      const photos = db.all<{ id: number; stored_name: string }>(
        `select c.id, f.stored_name from check_ins c join files f on f.record_key = c.file_key and f.maker = c.person
         where ${own} and f.model = ? order by f.created`,
        ...range,
        attendanceModel,
      )
      return reply({
        result: db.all<CheckRow>(
          `select id || '' as id, created as ddate, address as caddr, remark as cmsg
           from check_ins c where ${own} order by created, id`,
          ...range,
        ),
        result1: photos.map(({ id, stored_name }) => `${id}:${stored_name}`),
      })
    },
  ),
]

function groupsOf(db: Db, { code }: User): Group[] {
  return db.all<Group>(
    `select g.* from attendance_groups g join attendance_members m on m.grp = g.code
     where m.person = ? order by g.code`,
    code,
  )
}

/**
 * Closed shifts are left out here, while readCheckIn still accepts them.
 */
const shiftsOf = (db: Db, { code }: Group): Shift[] =>
  db.all<Shift>('select * from attendance_shifts where grp = ? and closed = 0 order by begins', code)

/**
 * Searches the check-ins of everybody, so that a key used by another person is refused instead of
 * being taken for new.
 */
function findStored(db: Db, user: User, { row }: CheckIn): StoredCheckIn | undefined {
  const stored = db.one<StoredCheckIn>('select * from check_ins where file_key = ?', row.file_key)
  return stored && stored.person !== user.code ? refuse('打卡标识已被使用') : stored
}

/** The phone asks again when the answer was lost, and its user may have changed the remark meanwhile. */
function bringUpToDate(db: Db, stored: StoredCheckIn, { row }: CheckIn, now: Date): void {
  const { file_key, remark } = row
  // Must precede the age check: a late repeat that changes nothing is no error.
  if (remark === stored.remark) return
  if (!isOpenFor(stored.received, now)) refuse('打卡已保存，说明不能再修改')
  db.run('update check_ins set remark = ? where file_key = ?', remark, file_key)
}

const minute = 60_000
export const longestWait = 7 * 24 * 60 * minute

/** A phone that had no connection says when its user checked in. */
function timeOfCheckIn({ time }: CheckIn, now: Date): string {
  if (!time) return timeOf(now)
  const date = readDate(time) ?? refuse('打卡时间无效')
  const wait = now.getTime() - date.getTime()
  // A phone's clock may run up to a minute ahead: 40 seconds pass, 61 are refused.
  if (wait < -minute) refuse('打卡时间晚于当前时间，请检查手机时间')
  if (wait > longestWait) refuse('打卡时间已超过 7 天，不能再保存')
  return timeOf(date)
}

/** Refuses what is no check-in of this person in one of their groups. */
function readCheckIn(db: Db, user: User, data: Record<string, unknown>) {
  const sent = (name: string, field = text) => field(textOf(data[name]), name)
  const number = (name: string, largest: number) => {
    // An empty value counts as 0. Text that is no number gives NaN, which fails the comparison and
    // is refused like a value out of range.
    const value = Number(sent(name) || 0)
    return Math.abs(value) <= largest ? value : refuse(say`参数 ${name} 无效`)
  }
  checkSelf(user, sent('copercode'))
  const group =
    groupsOf(db, user).find(({ code }) => code === sent('cworkcode')) ?? refuse('您不在这个考勤分组中')
  // Its hours may have changed while the check-in waited on the phone for a connection.
  const shift = db.one<Shift>(
    'select * from attendance_shifts where grp = ? and id = ?',
    ...[group.code, sent('timeid')],
  )
  // A shift that is named must belong to the group, whatever its kind. Naming none is left to free
  // groups: "" passes for kind "02" and is refused for "01".
  if (!shift && (sent('timeid') || group.kind !== free)) refuse('考勤时间段无效，请重新打开考勤页面')
  const clockType = sent('clocktype')
  // With a shift it must be "on" or "off"; without one it may also be empty.
  if (!['on', 'off', ...(shift ? [] : [''])].includes(clockType)) refuse('参数 clocktype 无效')
  return {
    /** As the phone wrote it; empty where it leaves that to the server. */
    time: sent('ddate'),
    group,
    row: {
      file_key: sent('fileguid', required),
      grp: group.code,
      shift: shift?.id ?? null,
      clock_type: clockType,
      latitude: number('ilatitude', 90),
      longitude: number('ilongitude', 180),
      distance: number('idistance', 50_000_000),
      address: sent('caddr'),
      city: sent('ccity'),
      province: sent('cprovince'),
      remark: sent('cmsg', remark),
      result: sent('cresult'),
    },
  }
}
