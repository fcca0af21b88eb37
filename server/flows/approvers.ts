import dayjs from 'dayjs'
import { colleagues, departmentOf } from '../company/colleagues'
import { departmentToday } from '../company/departments'
import { tableOf, type DataModel } from '../company/model'
import type { SqlValue } from '../core/database'
import { personCondition } from '../../common/flow/condition-places'
import type { Lookups } from '../core/lookups'
import { conditionAt, readFlowCondition } from './conditions'
import { approverCondition, namedApprovers, type ApproverEntry, type NodeSettings } from './flow'
import { departmentMeets, peopleWho, type FlowValues, type Meets } from './matching'
import { approverConditions } from './node-conditions'

/** A record that somebody submits. */
export interface Submission {
  model: DataModel
  key: string
  person: string
  now: Date
}

interface ApproverQuestion {
  db: Lookups
  /** Who submits the record. */
  person: string
  values: FlowValues
  meets: Meets
}

/**
 * Who decides at a node: people of one list decide together, the lists follow one another. Without any list the submitter
 * is at the top and answers to nobody, and the node is passed over.
 */
export function approversOf(data: NodeSettings, { db, person, values, meets }: ApproverQuestion): string[][] {
  const submitter = { person, department: String(values.get('@@depcode')) }
  const nobodyAbove = () => (isAtTop(db, submitter) ? [] : [[]])

  function isAbove(text = ''): (superior: Superior) => boolean {
    const condition = readFlowCondition(text)
    return ({ departments }) =>
      condition !== undefined && departments.some((code) => departmentMeets(db, code, condition, values))
  }

  function superior(kind: SuperiorKind, level: unknown, text: string | undefined): string[][] {
    const above = superiorsOf(db, submitter, kind)
    if (!above.length) return nobodyAbove()
    const people = peopleOf(above)
    // Above the top there is nobody but the highest.
    const found =
      String(level) === '-1'
        ? above.find(isAbove(text))?.person
        : people[Math.min(Number(level), people.length) - 1]
    return [found ? [found] : []]
  }

  const named = namedPeople(db, data, (entry) => meets(approverCondition(entry)))
  if (named) return [named]
  switch (data.pertype) {
    case '1':
      return [[person]]
    case '4':
      return superior('head', data.depzg, data.depzgcond)
    case '7':
      return superior('leader', data.depfg, data.depfgcond)
    case '5': {
      const above = superiorsOf(db, submitter, 'head')
      const last = above.findIndex(isAbove(data.depdeepcond))
      const asked = peopleOf(above.slice(0, last < 0 ? undefined : last + 1))
      return asked.length ? asked.slice(0, Number(data.depdeep)).map((head) => [head]) : nobodyAbove()
    }
    case '6': {
      const [found] = conditionAt(data, personCondition).tests
      return [found ? peopleWho(db, found.condition, values) : []]
    }
    default:
      return [[]]
  }
}

/** Whether others may be asked at a node when the record says something else. */
export const followsRecord = (data: NodeSettings): boolean =>
  approverConditions(data, { record: true, people: false, departments: false }).some(
    ([, owner, place, isAboutRecord]) =>
      isAboutRecord
        ? conditionAt(owner, place).tests.length > 0
        : /\{\w+\}/.test(JSON.stringify([owner[place.text], owner[place.rows]])),
  )

/** How many can decide together at a node, whatever the record says; nothing where only the record tells. */
export const mostApprovers = (db: Lookups, data: NodeSettings): number | undefined =>
  namedPeople(db, data)?.length ?? (data.pertype === '6' ? undefined : 1)

/** Whom a node names by these entries; nothing where it finds its approvers otherwise. */
function namedPeople(
  db: Lookups,
  data: NodeSettings,
  isMeant: (entry: ApproverEntry) => boolean = () => true,
): string[] | undefined {
  const named = namedApprovers(data)
  if (!named) return undefined
  const codes = named.entries.filter(isMeant).map(named.codeOf).filter(Boolean)
  const isNamed = {
    person: 'code in (select value from json_each(?))',
    position: 'position in (select value from json_each(?))',
    role: "exists (select 1 from json_each(?) where instr(',' || rights || ',', ',' || value || ','))",
  }[named.kind]
  return db.list(`select code from ${colleagues} where ${isNamed} order by code`, JSON.stringify(codes))
}

interface Place {
  parent: string
  company: string
  superior: string
}

/** The one whom a column names, unless they have left. */
const present = (column: string) =>
  `coalesce((select p.code from ${colleagues} p where p.code = ${column}), '')`

type SuperiorKind = 'head' | 'leader'

/** Who submits a record, and for which department. */
interface Submitter {
  person: string
  department: string
}

/** Somebody above the submitter, with the departments that they answer for. */
interface Superior {
  person: string
  departments: string[]
}

const peopleOf = (superiors: Superior[]): string[] => [...new Set(superiors.map(({ person }) => person))]

/**
 * The heads, or the leaders in charge, of the departments above a submitter, up to the company's head. One may come several
 * times. Heads answer to those above them, who stand in for them in their own departments, and where nobody is entered.
 */
export function superiorsOf(db: Lookups, { person, department }: Submitter, kind: SuperiorKind): Superior[] {
  return aboveIn(placesOver(db, department, kind), person)
}

function aboveIn(chain: readonly PlaceOver[], person: string): Superior[] {
  const own = chain.map((place) => place.person).lastIndexOf(person)
  const above: Superior[] = []
  let departments: string[] = []
  for (const [index, place] of chain.entries()) {
    departments.push(place.department)
    if (index <= own || !place.person) continue
    above.push({ person: place.person, departments })
    departments = []
  }
  return above
}

/** Whoever is in charge of something, and has nobody above. */
function isAtTop(db: Lookups, submitter: Submitter): boolean {
  const { person, department } = submitter
  const kinds = ['head', 'leader'] as const
  const isHighest = (code: string, kind: SuperiorKind) => {
    const chain = placesOver(db, code, kind)
    return chain.some((place) => place.person === person) && !aboveIn(chain, person).length
  }
  if (kinds.some((kind) => isHighest(department, kind))) return true
  // What they are in charge of need not be above their own department: there, somebody else may be above them.
  if (kinds.some((kind) => superiorsOf(db, submitter, kind).length)) return false
  return kinds.some((kind) => departmentsUnder(db, person, kind).some((code) => isHighest(code, kind)))
}

const departmentsUnder = (db: Lookups, person: string, kind: SuperiorKind): string[] =>
  db.list(
    `select code from departments where ${kind} = ? or company in (select code from companies where head = ?)`,
    person,
    person,
  )

interface PlaceOver {
  person: string
  department: string
}

/** Who is in charge of a department, of those above it, and of the company; an empty text where nobody is. */
function placesOver(db: Lookups, department: string, kind: SuperiorKind): PlaceOver[] {
  const chain: PlaceOver[] = []
  let code: string | undefined = department
  let company = ''
  const passed = new Set<string>()
  while (code && !passed.has(code)) {
    passed.add(code)
    const place: Place | undefined = db.one(
      `select parent, company, ${present(kind)} as superior from departments where code = ?`,
      code,
    )
    if (place) chain.push({ person: place.superior, department: code })
    company = place?.company ?? company
    code = place?.parent
  }
  const head = db.value(`select ${present('head')} from companies where code = ?`, company)
  return [...chain, { person: head ?? '', department: '' }]
}

/**
 * What somebody has entered belongs to the department in which they did, as long as there is one: who moves while it waits
 * doesn't bring it before others.
 */
function departmentFor(db: Lookups, person: string, record: Record<string, SqlValue> = {}): string {
  const { zolva_maker: maker, zolva_department: department = '' } = record
  return (maker === person && departmentToday(db, department)) || departmentOf(db, person)
}

/** What conditions may name: fields of the record, and macros about its submitter and the day. */
export function valuesOf(db: Lookups, { model, key, person, now }: Submission): FlowValues {
  const record = db.one<Record<string, SqlValue>>(`select * from ${tableOf(model)} where keyid = ?`, key)
  const submitter = db.one(
    `select p.code as "@@opercode", p.name as "@@maker", p.position as "@@poscode",
       p.position_name as "@@posname", d.code as "@@depid", d.code as "@@depcode", d.name as "@@depname",
       c.code as "@@corpid", c.code as "@@corpcode", c.name as "@@corpname"
     from people p join departments d on d.code = ? join companies c on c.code = d.company
     where p.code = ?`,
    departmentFor(db, person, record),
    person,
  )
  const today = dayjs(now)
  const [year, month, day] = [today.year(), today.month() + 1, today.date()]
  const date = today.format('YYYY/MM/DD')
  const days: Record<string, SqlValue> = {
    '@@year': year,
    '@@month': month,
    '@@day': day,
    '@@curdate': date,
    '@@loginyear': year,
    '@@loginmonth': month,
    '@@date': date,
  }
  return new Map(Object.entries({ ...record, ...submitter, ...days }))
}
