import { isBlank } from '@common/blank'
import { isOn, walkControls, type ControlDescriptor } from '@common/design'
import { dataField } from '@common/fields/column-kinds'
import { apart, listName } from '@common/source-names'
import type { Host, Row } from './host'

export { listName }

/*
 * Whose a name in the record is. `host.data` holds head fields, the rows of bodies and of lists, and the sums of lists
 * side by side, as scripts know them. The record's own come first: a list that is called like a head field or a body goes
 * by "list:" and its name on this form, and so do the controls that show it. Queries keep their rows elsewhere, so only
 * those that are called like a body do.
 */

/** What the record has beside the fields of its model. */
const marks = ['keyid', 'vofileid', 'zolva_timstamp', 'zolva_approve_urgent']

/** What rows have beside the fields of their model. */
export const commonFields = ['keyid', 'vofileid', 'cversion', 'linekey', 'line_sortno']

/** What has rows, and the names of their fields. */
export interface NamedRows {
  name: string
  fields: readonly string[]
}

/** A data set that a designer has written: nobody knows its fields. */
export interface Query {
  name: string
  fields?: undefined
}

/** The kinds of data sets that are queries. */
export const isQuery = (type: string): boolean => ['userdef', 'ajax', 'script'].includes(type)

/** The names that a record needs for itself. */
export interface RecordNames {
  /** The data model. */
  model: string
  head: readonly string[]
  bodies: readonly NamedRows[]
}

type Definitions = Pick<Host, 'voucherinfo' | 'headitems' | 'bodyitems'>

export function recordNames({ voucherinfo, headitems, bodyitems }: Definitions): RecordNames {
  return {
    model: voucherinfo.voucherno,
    head: Object.keys(headitems),
    bodies: voucherinfo.bodys.map((name) => ({ name, fields: Object.keys(bodyitems[name]?.items ?? {}) })),
  }
}

/** Designs write the names of bodies in either case. */
const bodyCalled = ({ bodies }: RecordNames, name: string) =>
  bodies.find((body) => body.name.toLowerCase() === name.toLowerCase())

export const isOfRecord = (record: RecordNames, name: string): boolean =>
  Boolean(record.model) &&
  (marks.includes(name) || record.head.includes(name) || bodyCalled(record, name) !== undefined)

/** The name by which a list has its rows in the record, and its controls know it. */
export const listSource = (record: RecordNames, name: string): string =>
  isOfRecord(record, name) ? apart + name : name

/** The name by which controls know a query. */
export const querySource = (record: RecordNames, code: string): string =>
  record.model && bodyCalled(record, code) ? apart + code : code

/** Where the sums of a list stand: beside its rows, unless a field, a body or another list has the name. */
export function sumsName(host: Definitions, source: string): string {
  const name = `${source}_summary`
  return name in host.bodyitems || isOfRecord(recordNames(host), name) ? `sums:${source}` : name
}

/** What the record holds but for the lists around it, which have newer rows whenever it comes back. */
export function withoutLists<Values extends Row>(host: Definitions, values: Values): Values {
  const lists = Object.entries(host.bodyitems).filter(([, { type }]) => type !== 'datamodel')
  const names = new Set(lists.flatMap(([source]) => [source, sumsName(host, source)]))
  return Object.fromEntries(Object.entries(values).filter(([name]) => !names.has(name))) as Values
}

/**
 * Has the controls of a design name their list or query as it is called here. Designs may be older than the field or body
 * of that name, or than its end.
 */
export function nameLists(
  controls: readonly ControlDescriptor[],
  record: RecordNames,
  lists: readonly (NamedRows | Query)[],
): void {
  const sourceFor = (control: ControlDescriptor, source: string, isOption: boolean) => {
    const name = listName(source.toLowerCase())
    const list = lists.find((one) => one.name.toLowerCase() === name)
    const known = list?.fields ? listSource(record, name) : querySource(record, list?.name ?? '')
    if (!list || listName(known) === known) return listName(source)
    const body = source.startsWith(apart) ? undefined : bodyCalled(record, name)
    if (!body) return known
    const { model } = record
    const isOther = list.fields
      ? isOfList(control, { model, body, list })
      : // Designers offer no bodies there.
        isOption || isOfQuery(control, { model, body })
    return isOther ? known : source
  }
  for (const control of walkControls(controls)) {
    for (const settings of [control, control.options ?? {}]) {
      for (const key of ['datasource', 'resdatasource']) {
        const source = settings[key]
        if (typeof source === 'string') settings[key] = sourceFor(control, source, settings !== control)
      }
    }
  }
}

/** Whether a control that names both a body and a list means the list: by the fields that it shows. */
function isOfList(
  control: ControlDescriptor,
  { model, body, list }: { model: string; body: NamedRows; list: NamedRows },
): boolean {
  const settings = JSON.stringify(control)
  if (hasColumnsOf(model, settings)) return false
  const shown = new Set(
    Array.from(settings.matchAll(/"\w*(?:field|\wname)":"([^"]*)"/g), ([, field]) => field),
  )
  const showsOnly = (one: NamedRows, other: NamedRows) =>
    one.fields.some((field) => shown.has(field) && !other.fields.includes(field))
  if (showsOnly(body, list)) return false
  return showsOnly(list, body) || isPagedByServer(control)
}

/** The same for a query: it is meant where the body lacks what is shown. */
function isOfQuery(control: ControlDescriptor, { model, body }: { model: string; body: NamedRows }): boolean {
  if (hasColumnsOf(model, JSON.stringify(control))) return false
  const known = new Set([...commonFields, ...body.fields])
  const shown = [...walkControls(control.cols ?? [])]
    // Other columns work out what they show.
    .filter(({ formula }) => isBlank(formula))
    .flatMap((column) => dataField(column) ?? [])
  return shown.some((field) => !field.includes('$') && !known.has(field)) || isPagedByServer(control)
}

/** The columns of a body say whose they are. */
const hasColumnsOf = (model: string, settings: string) =>
  settings.includes(`"modelcode":${JSON.stringify(model)}`)

const isPagedByServer = ({ pagetype, cols = [] }: ControlDescriptor) =>
  pagetype === 'remote' && !cols.some(({ editable }) => isOn(editable))
