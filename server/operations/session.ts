/*
 * Signs people in from the phone app, and tells pages who is signed in, which day it is and what
 * the texts are in each language. The sign-in takes one encoded token apart, checks its time and
 * then the password, and only then opens a session. The other operations only read, and are open
 * to callers without a session, so the one about the person must itself refuse when there is none.
 */
import type { Db } from '../core/database'
import { dayOf } from '../core/dates'
import { operation, refuse, reply, required, text } from '../core/operation'
import { checkPassword } from '../core/passwords'
import { version } from '../../package.json'

interface UserRecord {
  opercode: string
  opername: string
  depcode: string
  depname: string
  corpcode: string
  corpname: string
  poscode: string
  posname: string
  lang: string
}

/**
 * The joins are inner ones: a person whose department or company has no row gives no record, and
 * is then answered as if not signed in.
 */
const userRecord = `
  select p.code as opercode, p.name as opername, d.code as depcode, d.name as depname, c.code as corpcode,
    c.name as corpname, p.position as poscode, p.position_name as posname, p.lang
  from people p join departments d on d.code = p.department join companies c on c.code = d.company
  where p.code = ?`

export const sessionOperations = [
  operation(
    'sysrun_applogin',
    { fields: { userinfo: required, check: text, app: text }, right: 'open', plain: true },
    async ({ userinfo, check }, { db, cipher, now, settings, signIn }) => {
      // A "+" can arrive as a space after form decoding, which would spoil the token, so spaces
      // are turned back.
      const [person = '', password = '', time] = cipher.decode(userinfo.replaceAll(' ', '+')).split('&')
      // The time may be empty but not absent: "a&b&" passes this line, "a&b" does not.
      if (!person || !password || time === undefined) refuse('登录信息无效')
      if (time || check !== '1') checkTime(time, now, settings.signOnHours)
      // The password is encoded once more within the token, hence the second decoding.
      await checkPassword(db, person, cipher.decode(password), now)
      return reply({ info: signIn(person) })
    },
  ),
  operation('sysrun_logininfo', { right: 'open' }, ({}, { db, user, now, businessDate, ip }) => {
    const sysdate = dayOf(now)
    const record = user && db.one<UserRecord>(userRecord, user.code)
    // Even the refusal carries the day.
    if (!record) return refuse('没有登录或登录已失效，请重新登录', { result: { sysdate } })
    // These parts come from the clock, the login ones below from the business date; the two may
    // differ.
    const [year, month, day] = sysdate.split('-')
    const [loginyear, loginmonth] = businessDate.split('-')
    return {
      ...record,
      depid: record.depcode,
      corpid: record.corpcode,
      usercorp: record.corpname,
      logindate: businessDate,
      loginyear,
      loginmonth,
      sysdate,
      year,
      month,
      day,
      ip,
      storetype: 'local',
      ver: version,
    }
  }),
  operation('sysrun_getlangver', { right: 'open' }, (_, { db }) => tableVersion(db)),
  operation('sysrun_date', { right: 'open' }, (_, { db, businessDate, settings }) =>
    reply({ result: businessDate, result1: settings.captcha ? '1' : '0', result3: translationTable(db) }),
  ),
]

/** The phone app writes its own time into the token, which keeps an old token from being used again. */
function checkTime(time: string | undefined, now: Date, hours: number): void {
  const parts = /^(\d{4})\/(\d\d?)\/(\d\d?) (\d\d?):(\d\d?):(\d\d?)$/.exec(time ?? '')
  if (!parts) return refuse('登录信息无效')
  const [year = 0, month = 0, ...rest] = parts.slice(1).map(Number)
  // The time is read in the server's own zone, and months count from 0. The distance has no sign,
  // so a phone whose clock is ahead is treated like one behind: with 2 hours allowed, up to
  // 7,200,000 ms either way pass.
  const distance = Math.abs(new Date(year, month - 1, ...rest).getTime() - now.getTime())
  if (distance > hours * 3_600_000) refuse('登录信息已过期，请重新登录')
}

function tableVersion(db: Db): string {
  // On an empty table max() still gives one row, with null, which becomes ''.
  return db.one<{ version: string | null }>('select max(version) as version from languages')?.version ?? ''
}

function translationTable(db: Db) {
  const languages = db.all<{ lang: string; name: string }>('select lang, name from languages order by lang')
  // The name of a language goes under a key of its own: 'clang1' becomes 'clangdef1'.
  const names = languages.map(({ lang, name }) => [lang.replace('clang', 'clangdef'), name])
  const texts = new Map<string, Record<string, string>>()
  for (const { source, lang, translation } of db.all<{ source: string; lang: string; translation: string }>(
    'select source, lang, translation from translations order by source',
  )) {
    // Gathers the rows of one source into one object: 'A' in clang1 and clang2 gives { cdes: 'A',
    // clang1, clang2 }. The map keeps the order of the query.
    const row = texts.get(source) ?? { cdes: source }
    row[lang] = translation
    texts.set(source, row)
  }
  return {
    langset: [{ ...Object.fromEntries(names), cversion: tableVersion(db) }],
    langinfo: [...texts.values()],
  }
}
