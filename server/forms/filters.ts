/*
 * Keeps the filter solutions of grids, which people may share, and the named filter values that
 * stay with one person. Solutions are JSON text in filter_solutions, with person, form, grid and
 * the shared mark in columns of their own, so that queries choose rows without reading the text.
 * Whoever saves or deletes an existing solution has to pass checkOwner first, and a save then has
 * to fit two quotas before it writes. Named values go through the store that ownLists gives, at a
 * place made from the caller and the grid.
 */
import { randomUUID } from 'node:crypto'
import { say } from '../../common/sentence'
import type { FilterSolution } from '../../common/wire/filter-solution'
import { hasLeft } from '../company/colleagues'
import { mostComparisons } from '../company/where'
import type { Db } from '../core/database'
import { madeOnce, making } from '../core/made-once'
import { bare, isRecordList, operation, record, records, refuse, required, text } from '../core/operation'
import { checkQuota, type Quota } from '../core/quota'
import { mayUse } from '../core/rights'
import type { Caller } from '../rights/forms'
import { formOf, ownLists, placeOf } from './kept-for-grids'

/**
 * A row as the table has it: `solution` is still JSON text, which `read` turns into an object.
 */
interface StoredSolution {
  id: string
  person: string
  solution: string
}

/**
 * It checks nothing. The save operation looks at the name and the conditions before it stores
 * them.
 */
const read = (text: string) => JSON.parse(text) as FilterSolution

/** Others' dialogs compute with it. */
const isFilterField = ({ field, compare, ...settings }: Record<string, unknown>): boolean =>
  typeof field === 'string' &&
  field !== '' &&
  typeof (compare ?? '') === 'string' &&
  Object.values(settings).every((value) => typeof (value ?? '') !== 'object')

/** A person's own solutions first, then those that others share. */
const solutionsOf = (db: Db, person: string, form: string, grid: string) =>
  db.all<StoredSolution>(
    `select id, person, solution from filter_solutions
     where grid = ? and form = ? and (person = ? or shared) order by person <> ?, rowid`,
    grid,
    form,
    person,
    person,
  )

/** Whose solutions somebody may change: their own. What people who have left still share, administrators see to. */
const mayChange = ({ db, user }: Caller, owner: string): boolean =>
  owner === user.code || (mayUse(user, 'admin') && hasLeft(db, owner))

/**
 * An unknown id and somebody else's get the same refusal, so the message does not tell which it
 * was. A late save of a deleted solution ends here too, instead of bringing it back.
 */
function checkOwner(id: string, caller: Caller): void {
  const owner = caller.db.value('select person from filter_solutions where id = ?', id)
  if (!owner || !mayChange(caller, owner)) refuse(notYours)
}

/**
 * The limit for one person in one list. A save has to keep within this one and within
 * allSolutions, which counts across lists.
 */
export const quota: Quota = {
  title: say`您在这个列表的查询方案`,
  column: 'solution',
  most: 200,
  megabytes: 1,
  advice: say`请减少条件，或删除不用的方案`,
}

export const allSolutions: Quota = {
  title: say`您的查询方案`,
  column: 'solution',
  most: 2000,
  megabytes: 20,
  advice: say`请删除不用的方案`,
}

export const allSets: Quota = {
  title: say`您的常用条件`,
  column: 'sets',
  most: 2000,
  megabytes: 20,
  advice: say`请删除不用的条件`,
}

/**
 * Holds JSON text, so callers parse what they read and turn lists into text before they keep them.
 */
const sets = ownLists('filter_sets', allSets)

/**
 * checkOwner, further up, can use this constant because it runs only once the module has loaded.
 */
const notYours = '这个查询方案已不存在，或属于其他人'

export const filterOperations = [
  operation(
    'sysrun_getfiltersolution',
    { fields: { gridkey: required, formid: text }, right: 'user' },
    (grid, { db, user }) =>
      solutionsOf(db, user.code, formOf(db, grid), grid.gridkey).map(({ id, person, solution }) => ({
        id,
        data: read(solution),
        // Clients let their user change what is theirs.
        cusercode: mayChange({ db, user }, person) ? user.code : person,
      })),
  ),
  operation(
    'sysrun_getfiltersolution1',
    { fields: { gridkey: required, formid: text }, right: 'user' },
    (grid, { db, user }) =>
      solutionsOf(db, user.code, formOf(db, grid), grid.gridkey).map(({ id, person, solution }) => {
        const { name, bdefault } = read(solution)
        // What somebody begins with is their own choice alone.
        return { id, cname: name, bdefault: person === user.code ? bdefault : '0' }
      }),
  ),
  operation(
    'sysrun_getfiltersolutionbykey',
    { fields: { key: required }, right: 'user' },
    ({ key }, { db, user }) =>
      db.all<{ cdata: string }>(
        'select solution as cdata from filter_solutions where id = ? and (person = ? or shared)',
        key,
        user.code,
      ),
  ),
  operation(
    'sysrun_savefiltersolution',
    {
      fields: { data: record, name: text, formid: text, ...making },
      right: 'user',
      // With an id, a repeat writes the same row again, which does no harm. Without one, each run
      // could make another solution, so it counts as "once" and goes through madeOnce below.
      changes: ({ data }: { data: Record<string, unknown> }) => (data.id ? 'again' : 'once'),
    },
    ({ data, formid, newid, attempt }, context) => {
      const { db, user } = context
      // The field check only makes sure that this is a record. Its values can be of any type,
      // which is why each is converted or tested before use.
      const { id: known, name, gridkey, bpublic, items } = data
      // A missing key becomes empty text, which `required` refuses. String alone would turn it
      // into a grid called "undefined".
      const grid = required(String(gridkey || ''), 'gridkey')
      const form = formOf(db, { formid, gridkey: grid })
      // What is shared opens in other people's dialogs.
      if (typeof name !== 'string' || !text(name, 'name')) refuse('方案名称未输入')
      // An empty list passes, so a solution may have no conditions.
      if (!isRecordList(items) || !items.every(isFilterField)) return refuse('查询条件字段未指定完毕')
      if (items.length > mostComparisons) refuse('条件太多')
      // A new solution has no owner yet, so there is nothing to compare.
      if (known) checkOwner(String(known), context)
      function store(id: string): string {
        // The client compares the id in the record with the one it used last.
        const solution = JSON.stringify({ ...data, id })
        // `id <> ?` leaves out the row that is about to be replaced, so that an edit does not
        // count twice. The union takes the form and grid of the stored row first and the given
        // ones only for a new id: a solution kept for g1 but saved from g2 counts towards g1,
        // where it stays.
        checkQuota(db, quota, solution, {
          text: `filter_solutions where person = ? and id <> ?
            and (form, grid) = (select form, grid from filter_solutions where id = ? union all select ?, ? limit 1)`,
          values: [user.code, id, id, form, grid],
        })
        checkQuota(db, allSolutions, solution, {
          text: 'filter_solutions where person = ? and id <> ?',
          values: [user.code, id],
        })
        // On a conflict the form and grid stay, but the person changes: that is how an
        // administrator takes over what somebody who left still shares. `shared` is 1 for "1" or
        // the number 1, and 0 for anything else, a missing value included.
        db.run(
          `insert into filter_solutions (id, person, form, grid, shared, solution) values (?, ?, ?, ?, ?, ?)
           on conflict (id) do update set person = excluded.person, shared = excluded.shared,
             solution = excluded.solution`,
          id,
          user.code,
          form,
          grid,
          Number(String(bpublic) === '1'),
          solution,
        )
        return id
      }
      // `made` is the id that an earlier attempt with the same newid has stored. Attempt 2 then
      // writes over the solution of attempt 1 instead of adding a second.
      return known
        ? store(String(known))
        : madeOnce({ newid, attempt }, context, (made) => store(made ?? randomUUID()))
    },
  ),
  operation(
    'sysrun_delfiltersolution',
    { fields: { key: required }, right: 'user', changes: 'again' },
    ({ key }, { db, user }) => {
      // The delete below names only the id and no person, so this check has to come before it.
      checkOwner(key, { db, user })
      db.run('delete from filter_solutions where id = ?', key)
    },
  ),
  operation(
    'getuserdeffilter',
    { fields: { gridkey: required, formid: text }, right: 'user' },
    (grid, caller) => bare(JSON.parse(sets.read(caller.db, placeOf(caller, grid)))),
  ),
  operation(
    'saveuserdeffilter',
    { fields: { gridkey: required, formid: text, data: records }, right: 'user', changes: 'again' },
    ({ data, ...grid }, caller) => {
      const place = placeOf(caller, grid)
      // An empty list clears the place rather than keeping "[]". Reading a place where nothing is
      // kept gives an empty list as well.
      if (data.length) sets.keep(caller.db, place, JSON.stringify(data))
      else sets.clear(caller.db, place)
    },
  ),
]
