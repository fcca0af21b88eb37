import type { Department } from '../../common/wire/approval'
import { departmentsWithin, openCompanies, openDepartments } from '../company/departments'
import { holdsIn } from '../company/patterns'
import type { Db, Sql } from '../core/database'
import { count } from '../core/fields'
import { operation, text } from '../core/operation'

/** Companies with their departments, for choosing people. */
function departmentTree(db: Db): Department[] {
  const departments = db.all<{ code: string; name: string; parent: string; company: string }>(
    `select code, name, parent, company from ${openDepartments} order by code`,
  )
  const companyOfCode = new Map(departments.map(({ code, company }) => [code, company]))
  const nodeOf = ({ code, name }: (typeof departments)[number]): Department => ({
    value: code,
    label: name,
    items: departments.filter(({ parent }) => parent === code).map(nodeOf),
  })
  // What answers to a department of another company stands below that one, and at the top of its own.
  const topOf = (company: string) =>
    departments.filter(
      (department) => department.company === company && companyOfCode.get(department.parent) !== company,
    )
  return db
    .all<{ code: string; name: string }>(`select code, name from ${openCompanies} order by code`)
    .map(({ code, name }) => ({ value: companyMark + code, label: name, items: topOf(code).map(nodeOf) }))
}

/** Companies and departments share one tree, and their codes may be equal. */
const companyMark = 'company:'

/** The people of a company, or of a department with all below it, whose code or name holds a text. */
function chosenPeople(place: string, searched: string): Sql {
  const named = holdsIn(['code', 'name'], searched)
  return {
    text: `from people where kind = 'inner'
      and (? = '' or department in (${departmentsWithin(`code = ? or '${companyMark}' || company = ?`)}))
      and ${named.text}`,
    values: [place, place, place, ...named.values],
  }
}

export const personOperations = [
  operation('sysrun_getdeptreejson', { right: 'user' }, (_, { db }) => departmentTree(db)),
  operation(
    'sysrun_getpersonjson',
    { fields: { dep: text, depcode: text, cond: text, page: count, psize: count }, right: 'user' },
    ({ dep, depcode, cond, page, psize }, { db }) => {
      const { text: chosen, values } = chosenPeople(dep || depcode, cond)
      const size = Math.min(psize || 10, 100_000)
      return {
        data: db.all<{ copercode: string; copername: string; cposname: string; cdepname: string }>(
          `select code as copercode, name as copername, position_name as cposname,
             (select d.name from departments d where d.code = department) as cdepname ${chosen}
           order by department, code limit ? offset ?`,
          ...values,
          size,
          Math.max((page || 1) - 1, 0) * size,
        ),
        count: db.value<number>(`select count(*) as count ${chosen}`, ...values) ?? 0,
      }
    },
  ),
]
