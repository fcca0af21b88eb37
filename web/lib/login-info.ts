/** What the server says of the signed-in user, by the names that hosts, default values and scripts know. */
export const personFields = {
  loginCode: 'opercode',
  loginName: 'opername',
  depCode: 'depcode',
  depName: 'depname',
  depId: 'depid',
  corpCode: 'corpcode',
  corpName: 'corpname',
  corpId: 'corpid',
  posCode: 'poscode',
  posName: 'posname',
  ip: 'ip',
}

/** The same of their day. `curDate` is `sysDate` with slashes. */
export const dateFields = {
  loginYear: 'loginyear',
  loginMonth: 'loginmonth',
  sysDate: 'sysdate',
  year: 'year',
  month: 'month',
  day: 'day',
}

const slashedDates = ['loginDate', 'curDate'] as const

type Name = keyof typeof personFields | keyof typeof dateFields | (typeof slashedDates)[number]

/** The signed-in user as a host keeps it. */
export type LoginInfo = Record<Name, string>

/** As long as nobody knows who that is. */
export const noLogin = (): LoginInfo => {
  const names = [...Object.keys(personFields), ...Object.keys(dateFields), ...slashedDates]
  return Object.fromEntries(names.map((name) => [name, ''])) as LoginInfo
}
