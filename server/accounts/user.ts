/*
 * Answers who is signed in, where they may work, and lets them move their session to another
 * company. The two finders join a person with their department and with the company the session
 * works in, which can differ from the department's own. The operations take the user and session
 * from the call context, and the company list that is shown is also the one a choice is checked
 * against. A choice is stored in the session's row, so it holds for that session and leaves the
 * person's record alone.
 */
import { dayOf, secondsLeft } from '../core/dates'
import type { Db } from '../core/database'
import { operation, refuse, required } from '../core/operation'
import type { CallContext, User } from '../core/operation'
import { updateRow } from '../core/rows'
import { renewCookie, workplaces } from '../core/sessions'
import { version } from '../../package.json'

/**
 * The names must equal the column aliases in the query below: the type argument of `db.one` is
 * gone at run time, so a renamed alias would pass the compiler and arrive as undefined.
 */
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
 * The first placeholder is the company and the second the person; both are strings, so swapping
 * them would go unnoticed by the compiler. The joins are inner ones: a person whose department or
 * company has no row yields no record at all.
 */
const userRecord = `
  select p.code as opercode, p.name as opername, d.code as depcode, d.name as depname, c.code as corpcode,
    c.name as corpname, p.position as poscode, p.position_name as posname, p.lang
  from people p join departments d on d.code = p.department join companies c on c.code = ?
  where p.code = ?`

export function findUserRecord(db: Db, { company, code }: User): UserRecord | undefined {
  return db.one<UserRecord>(userRecord, company, code)
}

interface UserCard {
  userCode: string
  userName: string
  depName: string
  posName: string
  mobile: string
  email: string
  corpName: string
}

/** Who is signed in, as the phone app shows them. */
export function findUserCard(db: Db, { company, code }: User): UserCard | undefined {
  return db.one<UserCard>(
    `select p.code as userCode, p.name as userName, d.name as depName, p.position_name as posName, p.mobile, p.email,
       c.name as corpName
     from people p join departments d on d.code = p.department join companies c on c.code = ?
     where p.code = ?`,
    company,
    code,
  )
}

/**
 * The first operation is open so that a caller without a session is still told the server's date
 * along with the refusal.
 */
export const userOperations = [
  operation('sysrun_logininfo', { right: 'open' }, (_, context) => {
    const { db, user, now, businessDate, ip, claim } = context
    // The calendar day of the server's clock, kept apart from `businessDate`, which is reported as
    // the login date; year and month are therefore split out of both.
    const sysdate = dayOf(now)
    // By these an open page notices that its dates are over.
    const dayleft = String(secondsLeft(now))
    // Without a user the lookup is skipped, and a user whose record can't be joined ends in the
    // same refusal.
    const record = user && findUserRecord(db, user)
    if (!record) return refuse('没有登录或登录已失效，请重新登录', { result: { sysdate, dayleft } })
    const [year = '', month = '', day = ''] = sysdate.split('-')
    const [loginyear = '', loginmonth = ''] = businessDate.split('-')
    // Comes after the refusal, so a caller with no record gets no renewed cookie.
    renewCookie(context, claim.info)
    return {
      ...record,
      depid: record.depcode,
      corpid: record.corpcode,
      usercorp: record.corpname,
      logindate: businessDate,
      loginyear,
      loginmonth,
      sysdate,
      dayleft,
      year,
      month,
      day,
      ip,
      storetype: 'local',
      ver: version,
    }
  }),
  operation('sysrun_getmycorp', { right: 'user' }, (_, context) =>
    companiesOf(context).map(({ code, name }) => ({
      ccorpcode: code,
      ccorpname: name,
      bck: code === context.user.company ? '1' : '0',
    })),
  ),
  operation(
    'sysrun_savemycorp',
    { fields: { corpcode: required }, right: 'user', changes: 'again' },
    ({ corpcode }, context) => {
      const { db, claim } = context
      // Searching the caller's own workplaces is the permission check: a company code sent by hand
      // that isn't among them finds nothing and changes nothing.
      const chosen = companiesOf(context).find(({ code }) => code === corpcode)
      if (!chosen) return refuse('没有在该公司工作的权限')
      // Whoever is back in that of their department follows it again.
      const choice = { company: corpcode, company_chosen: Number(!chosen.is_own) }
      // `is_own` is 1 for the department's company, so choosing that one stores `company_chosen`
      // 0, and another one stores 1.
      updateRow(db, 'sessions', { info: claim.info }, choice)
    },
  ),
]

/** Where the caller may work: the company of their department comes first. */
function companiesOf({ db, user }: CallContext): { code: string; name: string; is_own: number }[] {
  // `workplaces` is put into the text because a table source can't be a bound parameter; the
  // person is bound. Ordering by `is_own` descending puts 1 before 0, and the code settles the
  // order of the rest.
  return db.all(
    `select code, name, is_own from ${workplaces} where person = ? order by is_own desc, code`,
    user.code,
  )
}
