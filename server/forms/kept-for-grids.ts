import { ownChanges, type ColumnRecord } from '../../common/column-layout'
import { isOn, recordsIn, walkStored, type ControlDescriptor } from '../../common/design'
import { parseRecord } from '../../common/record-text'
import type { Db } from '../core/database'
import { checkQuota, type Quota } from '../core/quota'
import { storeRow } from '../core/rows'
import type { Caller } from '../rights/forms'
import { formsOf } from '../rights/stored-forms'

/** Keys that earlier versions gave the controls of each page that they made: no form can be told by them. */
const countedKey = /^k\d+$/

/** The form for whose grid somebody keeps something. */
export const formOf = (db: Db, { formid, gridkey }: { formid: string; gridkey: string }): string =>
  formid || formWithGrid(db, gridkey)

const formsWithGrid = (db: Db, grid: string): string[] =>
  [...formsOf(db).values()].filter(({ uses }) => uses.grids.has(grid)).map(({ id }) => id)

/** The form in which a grid stands that is known by its key alone; none where it may be any of several. */
function formWithGrid(db: Db, grid: string): string {
  const [form = '', ...others] = countedKey.test(grid) ? [] : formsWithGrid(db, grid)
  return others.length ? '' : form
}

type Place = [person: string, form: string, grid: string]

export const placeOf = ({ db, user }: Caller, grid: { formid: string; gridkey: string }): Place => [
  user.code,
  formOf(db, grid),
  grid.gridkey,
]

/** The table of a list that each person has once for each grid. */
export function ownLists(table: 'grid_layouts' | 'filter_sets', quota: Quota) {
  const { column } = quota
  const atPlace = 'person = ? and form = ? and grid = ?'
  return {
    read: (db: Db, place: Place): string =>
      db.value(`select ${column} as list from ${table} where ${atPlace}`, ...place) ?? '[]',
    keep(db: Db, place: Place, list: string): void {
      checkQuota(db, quota, list, {
        text: `${table} where person = ? and (form, grid) <> (?, ?)`,
        values: place,
      })
      const [person, form, grid] = place
      storeRow(db, table, { person, form, grid }, { [column]: list })
    },
    clear: (db: Db, place: Place) => db.run(`delete from ${table} where ${atPlace}`, ...place),
  }
}

/** What people keep for grids, with the statement that copies it to another form. */
const copies = {
  grid_layouts: `insert or ignore into grid_layouts (person, grid, form, layout)
    select person, grid, ?1, layout from grid_layouts`,
  filter_sets: `insert or ignore into filter_sets (person, grid, form, sets)
    select person, grid, ?1, sets from filter_sets`,
  filter_solutions: `insert or ignore into filter_solutions (id, person, grid, form, shared, solution)
    select id || '-' || ?1, person, grid, ?1, shared, json_set(solution, '$.id', id || '-' || ?1)
    from filter_solutions`,
}
const tables = Object.keys(copies) as (keyof typeof copies)[]

/**
 * What people kept for grids before their forms counted goes to every form with such a grid, since it showed in all of
 * them. What somebody has kept there since then stays.
 */
export function assignToForms(db: Db): void {
  for (const table of tables) {
    for (const grid of db.list(`select distinct grid from ${table} where form = ''`)) {
      const [first, ...others] = formsWithGrid(db, grid)
      if (first === undefined) continue
      for (const form of others) db.run(`${copies[table]} where grid = ?2 and form = ''`, form, grid)
      db.run(`update or ignore ${table} set form = ? where grid = ? and form = ''`, first, grid)
      db.run(`delete from ${table} where grid = ? and form = ''`, grid)
    }
  }
}

/** When a page gets another name. */
export function moveKept(db: Db, from: string, to: string): void {
  for (const table of tables) db.run(`update or ignore ${table} set form = ? where form = ?`, to, from)
}

/** When a form gets another design: what people keep for its grids follows them, whatever their new keys are. */
export function followGrids(db: Db, form: string, former: string, design: { list: unknown }): void {
  if (!former) return
  const [before, after] = [parseRecord<{ list?: unknown }>(former).list, design.list].map(gridsIn)
  const keys = new Set(after?.map(({ key }) => key))
  for (const [grid, next] of successorsOf(before, after)) {
    const place = [form, String(grid.key)]
    if (next) followColumns(db, place, columnsOf(grid), columnsOf(next))
    for (const table of tables) {
      // Two grids may have changed their keys for each other's: the mark keeps them apart until all have moved.
      if (next) db.run(`update ${table} set grid = ? where form = ? and grid = ?`, `>${next.key}`, ...place)
      else if (keys.has(grid.key)) db.run(`delete from ${table} where form = ? and grid = ?`, ...place)
    }
  }
  for (const table of tables)
    db.run(`update or replace ${table} set grid = substr(grid, 2) where form = ? and grid like '>%'`, form)
  db.run("update filter_solutions set solution = json_set(solution, '$.gridkey', grid) where form = ?", form)
}

const gridsIn = (list: unknown) =>
  [...walkStored(list)].filter(({ type, key, cols }) => type && key && Array.isArray(cols))

const columnsOf = ({ cols }: ControlDescriptor) => recordsIn<ControlDescriptor>(cols).filter(({ key }) => key)

type Successors = Map<ControlDescriptor, ControlDescriptor | undefined>

/**
 * Which controls of a new design stand for those of the old one: where they have not kept both, by their fields or names,
 * or else by their keys.
 */
function successorsOf(before: ControlDescriptor[] = [], after: ControlDescriptor[] = []): Successors {
  const isSame = (one: ControlDescriptor) => (other: ControlDescriptor) =>
    other.key === one.key && subjectOf(other) === subjectOf(one)
  const isNew = (control: ControlDescriptor) => !before.some(isSame(control))
  const next = bySubject(after.filter(isNew))
  const found: Successors = new Map(before.map((control) => [control, after.find(isSame(control))]))
  const changed = before.filter((control) => !found.get(control))
  for (const [subject, control] of bySubject(changed)) found.set(control, next.get(subject))
  const others = after.filter((control) => ![...found.values()].includes(control))
  for (const control of changed)
    if (!found.get(control))
      found.set(
        control,
        others.find(({ key }) => key === control.key),
      )
  return found
}

const subjectOf = ({ type = '', field, name, coltype }: ControlDescriptor) =>
  JSON.stringify([type, field ?? name ?? coltype])

/** Several controls for the same count up. */
function bySubject(controls: readonly ControlDescriptor[]): Map<string, ControlDescriptor> {
  const found = new Map<string, ControlDescriptor>()
  for (const control of controls) {
    const subject = subjectOf(control)
    let twin = 0
    while (found.has(`${subject} ${twin}`)) twin++
    found.set(`${subject} ${twin}`, control)
  }
  return found
}

/**
 * Layouts name columns by their keys: those of columns that are gone must not meet others. What a layout has as the former
 * design had it is nobody's wish, and follows the new one.
 */
function followColumns(
  db: Db,
  place: string[],
  before: ControlDescriptor[],
  after: ControlDescriptor[],
): void {
  const columns = new Map([...successorsOf(before, after)].map((entry) => [String(entry[0].key), entry]))
  const designed = before.map((column) => ({ ...column, identity: String(column.key) }))

  function follow(record: ColumnRecord): ColumnRecord[] {
    const [column, next] = columns.get(String(record.field)) ?? []
    if (isOn(record.useradded) || !column) return [record]
    return next ? [{ ...record, field: next.key, key: next.key }] : []
  }

  const found = db.all<{ person: string; layout: string }>(
    'select person, layout from grid_layouts where form = ? and grid = ?',
    ...place,
  )
  for (const { person, layout } of found) {
    const records = ownChanges(recordsIn<ColumnRecord>(JSON.parse(layout)), designed).flatMap(follow)
    db.run(
      'update grid_layouts set layout = ? where person = ? and form = ? and grid = ?',
      ...[JSON.stringify(records), person, ...place],
    )
  }
}
