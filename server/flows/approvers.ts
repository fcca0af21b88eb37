import type { Db, SqlValue } from '../core/database'
import { tableOf, type DataModel } from '../records/model'
import { textOfRows } from './conditions'
import { approverCondition, type ApproverEntry, type NodeSettings } from './flow'
import { peopleWho, recordMeets } from './matching'

/** A record that somebody submits. */
export interface Submission {
  model: DataModel
  key: string
  person: string
}

/** Who decides at a node: people of one list decide together, the lists follow one another. */
export function approversOf(db: Db, data: NodeSettings, submission: Submission): string[][] {
  const { model, key, person } = submission
  const chosen = (entries: ApproverEntry[] = []) =>
    entries.filter((entry) => recordMeets(db, model, key, approverCondition(entry)))
  const level = (chain: string[], wanted: unknown) => chain.slice(Number(wanted) - 1, Number(wanted))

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
      return [level(superiorsOf(db, person, 'head'), data.depzg)]
    case '7':
      return [level(superiorsOf(db, person, 'leader'), data.depfg)]
    case '5':
      return superiorsOf(db, person, 'head')
        .slice(0, Number(data.depdeep))
        .map((head) => [head])
    case '6': {
      const text = data.spcondguide === 'guide' ? textOfRows(data.arrpercond ?? []) : (data.cond ?? '')
      return [text.trim() ? peopleWho(db, text, valuesOf(db, submission)) : []]
    }
    default:
      return [[]]
  }
}

/** Whoever answers to nobody needs no superior's approval; any other node without people is a mistake. */
export const mayLackApprovers = ({ pertype = '' }: NodeSettings): boolean => ['4', '5', '7'].includes(pertype)

const codesOf = (entries: ApproverEntry[], name: 'copercode' | 'cposcode' | 'cgroupcode') =>
  entries.flatMap((entry) => entry[name] ?? [])

function known(db: Db, column: 'code' | 'position', values: string[]): string[] {
  return db
    .all<{
      code: string
    }>(
      `select code from people where ${column} in (select value from json_each(?)) order by code`,
      JSON.stringify(values),
    )
    .map(({ code }) => code)
}

function withRights(db: Db, rights: string[]): string[] {
  return db
    .all<{ code: string; rights: string }>('select code, rights from people order by code')
    .filter((person) => person.rights.split(',').some((right) => rights.includes(right)))
    .map(({ code }) => code)
}

interface Place {
  parent: string
  company: string
  superior: string
}

/** The heads, or the leaders in charge, of a person's department and those above it, up to the company's head. */
export function superiorsOf(db: Db, person: string, kind: 'head' | 'leader'): string[] {
  const chain: string[] = []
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
    if (place) chain.push(place.superior)
    company = place?.company ?? company
    code = place?.parent
  }
  chain.push(db.one<{ head: string }>('select head from companies where code = ?', company)?.head ?? '')
  // Heads answer to those above them, and nobody is asked twice.
  const above = chain.slice(chain.lastIndexOf(person) + 1)
  return [...new Set(above.filter(Boolean))]
}

/** What conditions about people may name: fields of the record, and macros about its submitter. */
function valuesOf(db: Db, { model, key, person }: Submission): Map<string, SqlValue> {
  const record = db.one(`select * from ${tableOf(model)} where keyid = ?`, key)
  const submitter = db.one(
    `select p.code as "@@opercode", p.name as "@@maker", p.position as "@@poscode",
       p.position_name as "@@posname", d.code as "@@depid", d.code as "@@depcode", d.name as "@@depname",
       c.code as "@@corpid", c.code as "@@corpcode", c.name as "@@corpname"
     from people p join departments d on d.code = p.department join companies c on c.code = d.company
     where p.code = ?`,
    person,
  )
  return new Map(Object.entries({ ...record, ...submitter }))
}

export function nameOf(db: Db, person: string): string {
  return db.one<{ name: string }>('select name from people where code = ?', person)?.name ?? person
}
