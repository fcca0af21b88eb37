/** What the company's files say anew at each start: nobody changes it on the server. */
import { companyOf, type MenuEntry, type Person } from '../company/company'
import { colleagues } from '../company/colleagues'
import { openDepartments } from '../company/departments'
import type { Db, Row } from '../core/database'
import { storeRow } from '../core/rows'
import { pageOf } from '../frame/menu-pages'
import { renewAttendance } from './attendance'
import { followNames, renamedIn, type Renamed } from './record-names'
import { countRecords, passRecords } from './record-places'

/**
 * Adds new people, and renews what the files tell of the others. Who is in them no more can't sign in. Tells what has passed
 * to another company or got another name, each in a line.
 */
export function renewStaff(db: Db): string[] {
  const { companies, departments, positions, people } = companyOf(db).staff
  refuseReused(db)
  refuseTwins(db)
  for (const { code, name, head = '' } of companies) storeRow(db, 'companies', { code }, { name, head })
  const news = renamedIn(db, 'people').map(
    ({ code, former, name }) =>
      `"${code}" is called ${name} now, and was ${former}: still the same person, with the same messages, approvals and records. Somebody new needs a code of their own`,
  )
  followNames(db, 'people')
  followNames(db, 'departments')
  // A department stays in its company, and a person in their department, until the files name another one.
  const companyNow = placeNow(db, companies, `select code, company as place from ${openDepartments}`)
  for (const { code, name, parent = '', company = companyNow(code), head = '', leader = '' } of departments) {
    news.push(...passDepartment(db, code, company))
    storeRow(db, 'departments', { code }, { name, parent, company, head, leader })
  }
  const formerPlaces = db.all(`select code, department from ${colleagues}`)
  const departmentNow = placeNow(db, departments, 'select code, department as place from people')
  notePosts(db, new Map(people.map(({ code, position = '' }) => [code, positions[position] ?? position])))
  for (const person of people) {
    const { position = '', department = departmentNow(person.code) } = person
    renewPerson(db, { ...person, department, position }, positions[position] ?? position)
  }
  const codes = JSON.stringify(people.map(({ code }) => code))
  for (const table of ['pending_sign_ins', 'wechat_users', 'other_companies'])
    db.run(`delete from ${table} where person not in (select value from json_each(?))`, codes)
  // A phone that goes on asking is told that it is signed out. It would try out a wrong password otherwise.
  db.run(
    "update sessions set ended = 1, push_id = '' where person not in (select value from json_each(?))",
    codes,
  )
  db.run(
    `update people set kind = 'gone', rights = '', position = '', email = '', mobile = '',
       password = '', demo_password = 1 where code not in (select value from json_each(?))`,
    codes,
  )
  noteSuccessors(db, formerPlaces)
  news.push(...closedDepartments(db, departments))
  for (const [table, places] of Object.entries({ companies, departments })) {
    const open = JSON.stringify(places.map(({ code }) => code))
    db.run(`update ${table} set closed = code not in (select value from json_each(?))`, open)
  }
  db.run("update departments set parent = '', head = '', leader = '' where closed = 1")
  db.run(
    `delete from companies where closed = 1 and code not in (select company from departments
       union select company from sessions)`,
  )
  // Nobody else could give back the forms that they were designing.
  db.run(
    `delete from design_edits where person not in
       (select code from people where rights like '%designer%' or rights like '%admin%')`,
  )
  renewAttendance(db)
  return news
}

/** Where somebody or something of this code is, as long as that place is there; else it is the first one. */
function placeNow(db: Db, places: { code: string }[], query: string): (code: string) => string {
  const known = new Map(
    db.all<{ code: string; place: string }>(query).map(({ code, place }) => [code, place]),
  )
  return (code) => (places.find((place) => place.code === known.get(code)) ?? places[0])?.code ?? ''
}

/**
 * Who has left keeps their code, with all that people sent to them and all that they may read, and so does a department with
 * what was entered there: nobody else gets it.
 */
function refuseReused(db: Db): void {
  const { folder } = companyOf(db)
  for (const [file, gone, becauseOf] of [
    ['people', "kind = 'gone'", 'who has left'],
    ['departments', 'closed = 1', 'which has closed'],
  ] as const) {
    const isGone = ({ code }: Renamed) => db.has(`select 1 from ${file} where code = ? and ${gone}`, code)
    const reused = renamedIn(db, file).find(isGone)
    if (!reused) continue
    const { code, former, name } = reused
    folder.within(`company/${file}.json`, () => {
      throw new Error(
        `"${code}" was ${former}, ${becauseOf}, and ${name} would get all that belongs to this code: give ${name} another one. If it is ${former} again, write this name for one start, and the new one after it`,
      )
    })
  }
}

/** Whoever signs in may write their code in whatever letters. Two that differ in these alone may stay if both are known. */
function refuseTwins(db: Db): void {
  const { folder, staff } = companyOf(db)
  const known = new Set(db.list('select code from people'))
  const codes = new Map([...known].map((code) => [code.toLowerCase(), code]))
  folder.within('company/people.json', () => {
    for (const { code } of staff.people) {
      const twin = codes.get(code.toLowerCase()) ?? code
      if (twin !== code && !known.has(code))
        throw new Error(
          `"${code}" and "${twin}" differ in large and small letters alone: write "${twin}" if it is the same person, and give somebody new another code`,
        )
      codes.set(code.toLowerCase(), code)
    }
  })
}

/** Whoever gets another post, leaves or comes back has decided in the one that they had. */
function notePosts(db: Db, posts: ReadonlyMap<string, string>): void {
  for (const { code, post } of db.all<{ code: string; post: string }>(
    'select code, position_name as post from people',
  )) {
    if (posts.get(code) !== post)
      db.run("update flow_tasks set post = ? where person = ? and done <> '' and post is null", post, code)
  }
}

/** Where nobody is left, it is the department to which most of its last people have gone. */
function noteSuccessors(db: Db, formerPlaces: Row[]): void {
  const occupied = `(select department from ${colleagues})`
  db.run(`update departments set successor = '' where closed = 0 and code in ${occupied}`)
  db.run(
    `update departments set successor = coalesce(
       (select p.department from json_each(?) former join ${colleagues} p on p.code = former.value ->> 'code'
        where former.value ->> 'department' = departments.code
        group by p.department order by count(*) desc, p.department limit 1), successor)
     where closed = 0 and code not in ${occupied}`,
    JSON.stringify(formerPlaces),
  )
}

/**
 * What was entered in them goes to their successor, else to the department above them, or to the first one of their company.
 * Those to which nothing and nobody has belonged are forgotten.
 */
function closedDepartments(db: Db, departments: { code: string; name: string }[]): string[] {
  const open = JSON.stringify(departments.map(({ code }) => code))
  return db
    .all<{ code: string; name: string; parent: string; company: string; successor: string }>(
      `select * from ${openDepartments} where code not in (select value from json_each(?))`,
      open,
    )
    .flatMap(({ code, name, parent, company, successor }) => {
      const isIn = (place: { code: string }) =>
        db.has('select 1 from departments where code = ? and company = ?', place.code, company)
      const next =
        departments.find((other) => other.code === successor) ??
        departments.find((other) => other.code === parent) ??
        departments.find(isIn) ??
        departments[0]
      const records = countRecords(db, code)
      const there = db.value('select company from departments where code = ?', next?.code ?? '')
      if (there && there !== company) passRecords(db, code, there, company)
      db.run('update departments set successor = ? where code = ?', next?.code ?? '', code)
      if (records)
        return `The department ${name} (${code}) is gone, and what was entered there (${records}) belongs to ${next?.name} (${next?.code}) now. To call a department otherwise, change its "name" alone`
      db.run('delete from departments where code = ? and code not in (select department from people)', code)
      return []
    })
}

function passDepartment(db: Db, code: string, company: string): string[] {
  const before = db.one<{ name: string; company: string; company_name: string }>(
    `select d.name, company, c.name as company_name from departments d join companies c on c.code = company
     where d.code = ? and company <> ?`,
    ...[code, company],
  )
  if (!before) return []
  const records = passRecords(db, code, company, before.company)
  const name = db.value('select name from companies where code = ?', company) ?? ''
  const from = `from ${before.company_name} (${before.company}) to ${name} (${company})`
  const along = records ? `, with what was entered there (${records})` : ''
  return [`The department ${before.name} (${code}) has passed ${from}${along}`]
}

function renewPerson(db: Db, person: Person, positionName: string): void {
  const { code, name, department = '', position = '', kind = 'inner', mobile = '', email = '' } = person
  // Designers and administrators are users, too, whether their entry says it or not.
  const rights = [...new Set(['user', ...(person.rights?.split(',') ?? [])])].join(',')
  db.run(
    `insert into people (code, name, department, position, position_name, rights, kind, mobile, email, sms_check,
       must_change, password)
     values (?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, '')
     on conflict do update set name = excluded.name, department = excluded.department, position = excluded.position,
       position_name = excluded.position_name, rights = excluded.rights, kind = excluded.kind,
       mobile = excluded.mobile, email = excluded.email, sms_check = excluded.sms_check,
       must_change = iif(demo_password > 0, excluded.must_change, must_change)`,
    ...[code, name, department, position, positionName, rights, kind, mobile, email],
    ...[person.confirmsBySms, person.mustChangePassword].map((is) => Number(is ?? false)),
  )
  db.run('delete from other_companies where person = ?', code)
  for (const company of person.otherCompanies ?? []) {
    db.run('insert into other_companies (person, company) values (?, ?)', code, company)
  }
}

export function renewMenu(db: Db): void {
  const before = functionsIn(db).map((entry) => ({ ...entry, page: pageOf(db, entry.page) }))
  const codes = renewEntries(db, companyOf(db).menu, { code: '', rights: 'user' })
  const now = functionsIn(db).filter(({ code }) => codes.includes(code))
  const successorOf = ({ code, name, page }: MenuFunction) => {
    const same = now.filter((entry) => entry.page === page)
    // A function may get a new page, but its code may also have passed to another one.
    const isRenewed = (entry: MenuFunction) =>
      entry.code === code && entry.name === name && !before.some((other) => other.page === entry.page)
    return (
      same.find((entry) => entry.code === code) ??
      same.find((entry) => entry.name === name) ??
      same[0] ??
      now.find(isRenewed)
    )
  }
  followFunctions(db, new Map(before.map((entry) => [entry.code, successorOf(entry)?.code])))
  for (const [table, column] of [
    ['menu_use', 'menu'],
    ['menu', 'code'],
  ] as const)
    db.run(
      `delete from ${table} where ${column} not in (select value from json_each(?))`,
      JSON.stringify(codes),
    )
}

interface MenuFunction {
  code: string
  name: string
  page: string
}

const functionsIn = (db: Db) => db.all<MenuFunction>("select code, name, page from menu where page <> ''")

/** What people made of a function stays with its page when it gets another code, and goes with it. */
function followFunctions(db: Db, codes: ReadonlyMap<string, string | undefined>): void {
  const uses = db
    .all<{ person: string; menu: string; uses: number; favourite: number; start_place: number }>(
      'select * from menu_use',
    )
    .filter(({ menu }) => codes.has(menu) && codes.get(menu) !== menu)
  // All of them first: functions may have changed their codes for each other's.
  for (const { person, menu } of uses)
    db.run('delete from menu_use where person = ? and menu = ?', person, menu)
  for (const { person, menu, uses: count, favourite, start_place: place } of uses) {
    const next = codes.get(menu)
    if (next === undefined) continue
    db.run(
      `insert into menu_use (person, menu, uses, favourite, start_place) values (?, ?, ?, ?, ?)
       on conflict do update set uses = uses + excluded.uses, favourite = max(favourite, excluded.favourite),
         start_place = max(start_place, excluded.start_place)`,
      ...[person, next, count, favourite, place],
    )
  }
}

/** Gives the codes of all entries that there are. */
function renewEntries(db: Db, entries: MenuEntry[], above: { code: string; rights: string }): string[] {
  return entries.flatMap((entry, index) => {
    const { code, name, page = '', openType = 'inner', rights = above.rights, icon = '', items = [] } = entry
    const place = { parent: above.code, sort: index + 1, work_item: Number(entry.workItem ?? false) }
    const opened = { page: pageOf(db, page), open_type: openType, rights }
    storeRow(db, 'menu', { code }, { name, icon, ...opened, ...place })
    return [code, ...renewEntries(db, items, { code, rights })]
  })
}

/**
 * Brings the languages and texts of the files up to date. What the company has changed or added on the server stays, and so does what
 * differs in a database that doesn't know yet which texts the files have written.
 */
export function renewTranslations(db: Db, languages = companyOf(db).languages): void {
  for (const { lang, name, texts } of languages) {
    storeRow(db, 'languages', { lang }, { name, version: '' })
    db.run(
      `insert into translations (source, lang, translation, given)
       select key, ?, value, value from json_each(?) where true
       on conflict do update set translation = excluded.translation, given = excluded.given
       where translation = given and given <> excluded.given or given is null and translation = excluded.translation`,
      lang,
      JSON.stringify(texts),
    )
  }
  db.run(
    'delete from languages where lang not in (select value from json_each(?))',
    JSON.stringify(languages.map(({ lang }) => lang)),
  )
}
