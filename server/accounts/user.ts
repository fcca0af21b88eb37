import { dayOf, secondsLeft } from '../core/dates'
import type { Db } from '../core/database'
import { operation, refuse, required } from '../core/operation'
import type { CallContext, User } from '../core/operation'
import { version } from '../../package.json'

export interface UserRecord {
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

/** Whom a session belongs to, as the phone app shows them. */
export function findUserCard(db: Db, info: string): UserCard | undefined {
  return db.one<UserCard>(
    `select p.code as userCode, p.name as userName, d.name as depName, p.position_name as posName, p.mobile, p.email,
       c.name as corpName
     from sessions s join people p on p.code = s.person join departments d on d.code = p.department
       join companies c on c.code = s.company
     where s.info = ?`,
    info,
  )
}

export const userOperations = [
  operation('sysrun_logininfo', { right: 'open' }, (_, { db, user, now, businessDate, ip }) => {
    const sysdate = dayOf(now)
    // By these an open page notices that its dates are over.
    const dayleft = String(secondsLeft(now))
    const record = user && findUserRecord(db, user)
    if (!record) return refuse('没有登录或登录已失效，请重新登录', { result: { sysdate, dayleft } })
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
      if (!companiesOf(context).some(({ code }) => code === corpcode)) refuse('没有在该公司工作的权限')
      context.db.run('update sessions set company = ? where info = ?', corpcode, context.claim.info)
    },
  ),
]

/** Where the caller may work: the company of their department comes first. */
function companiesOf({ db, user }: CallContext): { code: string; name: string }[] {
  return db.all(
    `select c.code, c.name from people p join departments d on d.code = p.department join companies c
       on c.code = d.company or c.code in (select company from other_companies where person = p.code)
     where p.code = ? order by c.code <> d.company, c.code`,
    user.code,
  )
}
