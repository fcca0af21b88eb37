import dayjs from 'dayjs'
import { tableOf, type DataModel } from '../company/model'
import type { SqlValue } from '../core/database'
import { conditionOfRows } from '../../common/flow/conditions'
import { readFlowCondition } from './conditions'
import { approverCondition, type ApproverEntry, type NodeSettings } from './flow'
import { departmentMeets, peopleWho, type FlowValues, type Meets } from './matching'
import type { Lookups } from './lookups'

/** A record that somebody submits. */
export interface Submission {
  model: DataModel
  key: string
  person: string
  now: Date
}

interface Asked {
  db: Lookups
  /** Who submits the record. */
  person: string
  values: FlowValues
  meets: Meets
}

/**
 * Who decides at a node: people of one list decide together, the lists follow one another. Without any list the
 * submitter answers to nobody, and the node is passed over.
 */
export function approversOf(data: NodeSettings, { db, person, values, meets }: Asked): string[][] {
  const chosen = (entries: ApproverEntry[] = []) => entries.filter((entry) => meets(approverCondition(entry)))

  switch (data.pertype) {
    case '1':
      return [[person]]
    case '2':
      return [known(db, 'code', codesOf(chosen(data.veryperson), 'copercode'))]
    case '3':
      return [known(db, 'position', codesOf(chosen(data.veryrole), 'cposcode'))]
    case '8':
      return [withRights(db, codesOf(chosen(data.verygroup), 'cgroupcode'))]
    case '4':
      return superior(db, superiorsOf(db, person, 'head'), data.depzg, data.depzgcond, values)
    case '7':
      return superior(db, superiorsOf(db, person, 'leader'), data.depfg, data.depfgcond, values)
    case '5': {
      const above = superiorsOf(db, person, 'head').slice(0, Number(data.depdeep))
      const last = above.findIndex(inDepartment(db, data.depdeepcond, values))
      return above.slice(0, last < 0 ? undefined : last + 1).map((head) => [head.person])
    }
    case '6': {
      const condition = personCondition(data)
      return [condition ? peopleWho(db, condition, values) : []]
    }
    default:
      return [[]]
  }
}

/** How many can decide together at a node, whatever the record says; nothing where only the record tells. */
export function mostApprovers(
  db: Lookups,
  { pertype, veryperson, veryrole, verygroup }: NodeSettings,
): number | undefined {
  switch (pertype) {
    case '2':
      return known(db, 'code', codesOf(veryperson, 'copercode')).length
    case '3':
      return known(db, 'position', codesOf(veryrole, 'cposcode')).length
    case '8':
      return withRights(db, codesOf(verygroup, 'cgroupcode')).length
    case '6':
      return undefined
    default:
      return 1
  }
}

/** Whom a node of kind "6" asks. */
export const personCondition = ({ spcondguide, arrpercond = [], cond = '' }: NodeSettings) =>
  spcondguide === 'guide' ? conditionOfRows(arrpercond) : readFlowCondition(cond)

/** Somebody above the submitter, with the department that they head; the company's head has none. */
interface Superior {
  person: string
  department?: string
}

function superior(
  db: Lookups,
  above: Superior[],
  level: unknown,
  text: string | undefined,
  values: FlowValues,
): string[][] {
  if (!above.length) return []
  const isMatched = String(level) === '-1'
  // Above the top there is nobody but the highest.
  const found = isMatched
    ? above.find(inDepartment(db, text, values))
    : above[Math.min(Number(level), above.length) - 1]
  return [found ? [found.person] : []]
}

function inDepartment(
  db: Lookups,
  text: string | undefined,
  values: FlowValues,
): (superior: Superior) => boolean {
  const condition = readFlowCondition(text ?? '')
  return ({ department }) =>
    Boolean(condition && department && departmentMeets(db, department, condition, values))
}

const codesOf = (entries: ApproverEntry[] = [], name: 'copercode' | 'cposcode' | 'cgroupcode') =>
  entries.flatMap((entry) => entry[name] ?? [])

/** Those of the people who have not left. */
export function known(db: Lookups, column: 'code' | 'position', values: string[]): string[] {
  return db
    .all<{
      code: string
    }>(
      `select code from people where ${column} in (select value from json_each(?)) and kind <> 'gone' order by code`,
      JSON.stringify(values),
    )
    .map(({ code }) => code)
}

function withRights(db: Lookups, rights: string[]): string[] {
  const wanted = new Set(rights)
  return db
    .all<{ code: string; rights: string }>('select code, rights from people order by code')
    .filter((person) => person.rights.split(',').some((right) => wanted.has(right)))
    .map(({ code }) => code)
}

interface Place {
  parent: string
  company: string
  superior: string
}

/** The heads, or the leaders in charge, of a person's department and those above it, up to the company's head. */
export function superiorsOf(db: Lookups, person: string, kind: 'head' | 'leader'): Superior[] {
  const chain: Superior[] = []
  let code = db.one<{ department: string }>(
    'select department from people where code = ?',
    person,
  )?.department
  let company = ''
  const passed = new Set<string>()
  while (code && !passed.has(code)) {
    passed.add(code)
    const place = db.one<Place>(
      `select parent, company, ${kind} as superior from departments where code = ?`,
      code,
    )
    if (place) chain.push({ person: place.superior, department: code })
    company = place?.company ?? company
    code = place?.parent
  }
  chain.push({
    person: db.one<{ head: string }>('select head from companies where code = ?', company)?.head ?? '',
  })
  // Heads answer to those above them, and nobody is asked twice.
  const above = chain.slice(chain.map((each) => each.person).lastIndexOf(person) + 1)
  return above.filter(
    (each, index) => each.person && above.findIndex(({ person }) => person === each.person) === index,
  )
}

/** What conditions may name: fields of the record, and macros about its submitter and the day. */
export function valuesOf(db: Lookups, { model, key, person, now }: Submission): FlowValues {
  const record = db.one(`select * from ${tableOf(model)} where keyid = ?`, key)
  const submitter = db.one(
    `select p.code as "@@opercode", p.name as "@@maker", p.position as "@@poscode",
       p.position_name as "@@posname", d.code as "@@depid", d.code as "@@depcode", d.name as "@@depname",
       c.code as "@@corpid", c.code as "@@corpcode", c.name as "@@corpname"
     from people p join departments d on d.code = p.department join companies c on c.code = d.company
     where p.code = ?`,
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
