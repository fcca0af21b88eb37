/*
 * Writes the demo company from its JSON files into the database: people and their companies, menu,
 * messages, frames and texts, then what `takeFiles`, `fillApprovals` and `fillComments` bring.
 * `seedDemoCompany` does all of it for an empty database. `seedMenu` and `seedTranslations` also
 * run on later starts, so they cope with rows that exist, while the other inserts here are plain
 * ones.
 */
import type { Db } from '../core/database'
import { fillApprovals } from './approvals'
import { fillComments } from './comments'
import { readDemoFile } from './files'
import { takeFiles } from './take-files'

export interface SeedOptions {
  passwordHash: string
  now: Date
  /** How many orders there are. */
  orders?: number
}

interface Company {
  code: string
  name: string
  head?: string
}

interface Department extends Company {
  parent?: string
  company: string
  leader?: string
}

interface Person {
  code: string
  name: string
  department: string
  position: string
  rights?: string
  kind?: string
  otherCompanies?: string[]
  confirmsBySms?: boolean
  mustChangePassword?: boolean
}

interface MenuEntry {
  code: string
  name: string
  page?: string
  openType?: string
  rights?: string
  icon?: string
  workItem?: boolean
  items?: MenuEntry[]
}

interface MenuUse {
  person: string
  menu: string
  uses: number
  favourite?: boolean
  startPlace?: number
}

interface Message {
  /** A department with those below it; everybody without it. */
  to?: string
  title: string
  body: string
  /** Without it the message arrives while its person works. */
  minutesAgo?: number
  read?: boolean
}

interface Language {
  lang: string
  name: string
  texts: Record<string, string>
}

/** Fills an empty database with the demo company: all of it or nothing. */
export function seedDemoCompany(db: Db, { passwordHash, now, orders }: SeedOptions): void {
  db.transaction(() => {
    // People come before the messages, which go to whomever that table holds by then.
    seedPeople(db, passwordHash)
    seedMenu(db)
    seedMenuUse(db)
    seedMessages(db, now)
    seedFrames(db)
    seedTranslations(db)
    takeFiles(db, orders)
    fillApprovals(db)
    fillComments(db, now)
  })
}

function seedPeople(db: Db, passwordHash: string): void {
  for (const { code, name, head = '' } of readDemoFile<Company[]>('company/companies.json')) {
    db.run('insert into companies (code, name, head) values (?, ?, ?)', code, name, head)
  }
  for (const department of readDemoFile<Department[]>('company/departments.json')) {
    const { code, name, parent = '', company, head = '', leader = '' } = department
    db.run(
      'insert into departments (code, name, parent, company, head, leader) values (?, ?, ?, ?, ?, ?)',
      code,
      name,
      parent,
      company,
      head,
      leader,
    )
  }
  const positions = readDemoFile<Record<string, string>>('company/positions.json')
  // The place in the file makes the mobile number: the first person's ends in 01, the twelfth's in
  // 12. Reordering the file gives people other numbers in the next new database.
  readDemoFile<Person[]>('company/people.json').forEach((person, index) => {
    db.run(
      `insert into people (code, name, department, position, position_name, mobile, email, rights, kind,
         sms_check, must_change, password)
       values (?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?)`,
      person.code,
      person.name,
      person.department,
      person.position,
      positions[person.position] ?? '',
      // No real number begins like this.
      `100000000${String(index + 1).padStart(2, '0')}`,
      `${person.code}@example.com`,
      person.rights ?? 'user',
      person.kind ?? 'inner',
      Number(person.confirmsBySms ?? false),
      Number(person.mustChangePassword ?? false),
      passwordHash,
    )
    for (const company of person.otherCompanies ?? []) {
      db.run('insert into other_companies (person, company) values (?, ?)', person.code, company)
    }
  })
}

/** The menu is the file's: nobody changes it on the server. */
export function seedMenu(
  db: Db,
  entries = readDemoFile<MenuEntry[]>('company/menu.json'),
  parent = '',
  parentRights = 'user',
): void {
  // Each level is numbered from 1, and an entry is written before its items. Codes must differ
  // across the whole tree, not just within a level, since items name their parent by its code
  // alone.
  entries.forEach((entry, index) => {
    // An entry without rights takes the nearest ones above it, or 'user' at the top. The recursive
    // call passes on this resolved value, so they reach down through several levels.
    const rights = entry.rights ?? parentRights
    db.run(
      `insert into menu (code, name, page, open_type, parent, rights, sort, icon, work_item)
       values (?, ?, ?, ?, ?, ?, ?, ?, ?)
       on conflict do update set name = excluded.name, page = excluded.page, open_type = excluded.open_type,
         parent = excluded.parent, rights = excluded.rights, sort = excluded.sort, icon = excluded.icon,
         work_item = excluded.work_item`,
      entry.code,
      entry.name,
      entry.page ?? '',
      entry.openType ?? 'inner',
      parent,
      rights,
      index + 1,
      entry.icon ?? '',
      Number(entry.workItem ?? false),
    )
    seedMenu(db, entry.items ?? [], entry.code, rights)
  })
}

function seedMenuUse(db: Db): void {
  for (const use of readDemoFile<MenuUse[]>('company/menu-use.json')) {
    db.run(
      'insert into menu_use (person, menu, uses, favourite, start_place) values (?, ?, ?, ?, ?)',
      use.person,
      use.menu,
      use.uses,
      Number(use.favourite ?? false),
      use.startPlace ?? 0,
    )
  }
}

function seedFrames(db: Db): void {
  for (const [key, config] of Object.entries(readDemoFile<object>('company/frames.json'))) {
    db.run('insert into main_frames (key, config) values (?, ?)', key, JSON.stringify(config))
  }
}

/**
 * Writes a row for each person reached, not one per message. `to` is matched as a prefix, so the
 * code of a department must begin with that of the one above it: "10" reaches 10 and 1001. With
 * `minutesAgo` 90 a message is dated an hour and a half before `now`; without it the time stays
 * empty, while 0 counts as given.
 */
function seedMessages(db: Db, now: Date): void {
  for (const { to, title, body, minutesAgo, read } of readDemoFile<Message[]>('company/messages.json')) {
    db.run(
      `insert into web_messages (person, title, body, created, shown, read)
       select code, ?, ?, ?, ?, ? from people where department like ? order by code`,
      title,
      body,
      minutesAgo === undefined ? '' : new Date(now.getTime() - minutesAgo * 60_000).toISOString(),
      Number(read ?? false),
      Number(read ?? false),
      `${to ?? ''}%`,
    )
  }
}

/**
 * Brings the program's own texts up to date. What the company has changed or added stays, and so does what differs in a
 * database that doesn't know yet which texts the program has written.
 */
export function seedTranslations(
  db: Db,
  languages = ['../company/standard/company', 'company'].flatMap((folder) =>
    readDemoFile<Language[]>(`${folder}/translations.json`),
  ),
): void {
  // The standard texts go first and the demo company's second, so where both have a text the
  // latter ends up in the table, unless someone has changed it there.
  for (const { lang, name, texts } of languages) {
    db.run("insert into languages (lang, name, version) values (?, ?, '') on conflict do nothing", lang, name)
    // `given` keeps what the program wrote last. If that is "Save" and the translation still says
    // so, a new "Store" replaces both; if someone has made it "Keep", nothing changes. A null
    // `given` is filled in only where the translation already equals the file's. Without `where
    // true`, SQLite would read `on conflict` as the start of a join condition.
    db.run(
      `insert into translations (source, lang, translation, given)
       select key, ?, value, value from json_each(?) where true
       on conflict do update set translation = excluded.translation, given = excluded.given
       where translation = given and given <> excluded.given or given is null and translation = excluded.translation`,
      lang,
      JSON.stringify(texts),
    )
  }
}
