// What designers' SQL may use. A table, a column of `people` or a function that is not named here is closed to it.
import { say } from '../../common/sentence'
import { companyOf } from '../company/company'
import { sectionsOf } from '../company/model'
import type { Db } from '../core/database'
import { refuse, type User } from '../core/operation'
import { isClosedTo } from '../core/rights'

const words = (text: string) => new Set(text.trim().split(/\s+/))

const platformTables = words(`
  companies departments other_companies menu languages translations stock_moves
  flows flow_runs flow_tasks flow_log record_log record_tags record_marks comments comment_likes`)

const partlyReadable = new Map([
  ['people', words('code name department position position_name mobile email lang kind')],
])

/** Of the tables that say something of records, what tells nothing of their content. */
const besideContent = new Map([
  ['comments', words('id target record_key parent writer created')],
  ['flow_log', words('id run time')],
  ['flow_runs', words('id flow model record_key form submitter submitted urgent running changes')],
  [
    'flow_tasks',
    words(`id run grade node kind person panel need in_turn origin instead ready held passed state arrived done urged
      post`),
  ],
  ['record_log', words('id model record_key time kind person')],
  ['record_tags', words('target record_key code style')],
])

/** Those that hold the records of data models. */
export const recordTables = (db: Db): string[] =>
  [...companyOf(db).models.values()].flatMap(sectionsOf).map(({ table }) => table)

/** The columns of a table that may be read: all, some, or nothing for a closed table. */
export type Readable = (db: Db, table: string) => 'all' | ReadonlySet<string> | undefined

export const recordsAlone: Readable = (db, table) => (recordTables(db).includes(table) ? 'all' : undefined)

export const readableColumns: Readable = (db, table) =>
  recordsAlone(db, table) ?? (platformTables.has(table) ? 'all' : partlyReadable.get(table))

/**
 * What somebody may write a query over, who shows its result to others: no data models that are closed to them, and while
 * there are any, nothing that people have said of records.
 */
export const openTo =
  (user: User) =>
  (readable: Readable): Readable =>
  (db, table) => {
    const closed = [...companyOf(db).models.values()].filter(({ rights }) => isClosedTo(user, rights))
    const owner = closed.find((model) => sectionsOf(model).some((section) => section.table === table))
    if (owner) refuse(say`没有使用数据模型[${owner.code}]的权限`)
    return (closed.length && readable(db, table) && besideContent.get(table)) || readable(db, table)
  }

/** Those that only compute. The library has others that read and write files, or run statements of their own. */
export const allowedFunctions: ReadonlySet<string> = words(`
  coalesce ifnull iif nullif typeof likely unlikely likelihood
  char charindex concat concat_ws format glob hex instr leftstr length like lower ltrim octet_length padc padl padr
  printf proper quote regexp replace reverse rightstr rtrim substr substring trim unicode upper
  abs acos asin atan atan2 ceil ceiling cos degrees exp floor ln log log10 pi power radians random round sign sin
  sqrt square tan
  current_date current_time current_timestamp date datetime julianday strftime time timediff unixepoch
  avg count group_concat max median min stdev string_agg sum total variance
  cume_dist dense_rank first_value lag last_value lead nth_value ntile percent_rank rank row_number
  -> ->> json json_array json_array_length json_extract json_group_array json_group_object json_insert json_object
  json_patch json_quote json_remove json_replace json_set json_type json_valid`)
