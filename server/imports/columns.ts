import { sourceTypes } from '../../common/fields/source-types'
import type { ReadRow } from '../../common/sheet-table'
import { meantBy } from '../../common/titles'
import { columnTypeOf, isNumber } from '../company/model'
import { choicesOf } from '../company/value-words'
import { linkField, type ImportField } from './fields'
import type { ImportWords, TitlesOf } from './words'

export interface Column {
  field: string
  title: string
  type: string
  [setting: string]: unknown
}

const unknown = 'column_'

/** Whether a column stands for a field. */
export const isMeant = ({ field }: Pick<Column, 'field'>): boolean => !field.startsWith(unknown)

/** What the file itself calls a column, wherever that was pointed. */
export const headingOf = ({ title }: Column): string => title.split('>')[0] ?? ''

type Meant = ImportField | typeof linkField

const isImportField = (field: Meant): field is ImportField => field !== linkField

/**
 * What each column of a file stands for: the field that its user once said, unless another column has its title, else the
 * one with its title. Columns that mean nothing to the model, or may mean either of two fields, keep a place of their own,
 * and users can point them at a field.
 */
export function columnsOf(
  fields: readonly ImportField[],
  titles: readonly string[],
  mappings: ReadonlyMap<string, string>,
  { titlesOf, writers }: Pick<ImportWords, 'titlesOf' | 'writers'>,
): Column[] {
  const pointed = new Map<number, ImportField>()
  for (const [place, title] of titles.entries()) {
    const field = fields.find(({ name }) => name === mappings.get(title))
    if (!field || [...pointed.values()].includes(field)) continue
    const own = titlesOf(field)
    if (own.includes(title) || !titles.some((other) => own.includes(other))) pointed.set(place, field)
  }
  const taken = new Set(pointed.values())
  const open = [linkField, ...fields.filter((field) => !taken.has(field))]
  const readWithout = (unclear: Unclear) => (titlesOf: TitlesOf) => {
    const left = titles.map((title, place) => (pointed.has(place) || unclear.has(place) ? '' : title))
    const found = meantBy(left, open, titlesOf)
    takeLines(found, left, { fields, pointed, titlesOf })
    return found
  }
  const read = readWithout(new Map())
  const whole = read(titlesOf)
  const unclear = unclearIn(whole, whole.size ? writers.map(read) : [])
  const found = unclear.size ? readWithout(unclear)(titlesOf) : whole
  return titles.flatMap((title, place) => {
    if (!title) return []
    const field = pointed.get(place) ?? found.get(place)
    if (!field) {
      const mayBe = unclear.get(place)?.map((one) => one.title)
      const column = { field: `${unknown}${place + 1}`, title, type: sourceTypes.text, length: '' }
      return [{ ...column, ...(mayBe && { mayBe }) }]
    }
    if (!isImportField(field)) return [{ field: field.name, title, type: sourceTypes.text, length: '' }]
    const isOwn = found.has(place) || titlesOf(field).includes(title)
    return [{ ...columnOf(field), title: isOwn ? title : `${title}>${field.title}` }]
  })
}

/** Columns that are one field's in the form and another's elsewhere, by their places. */
type Unclear = ReadonlyMap<number, readonly Meant[]>

/**
 * A sheet is written by whoever knows most of its titles. Where that may be somebody else than the form, a title that they
 * give to another field is unclear, unless the sheet has this one, too. Lists say what the model says: another form has to
 * know more than that.
 */
function unclearIn(
  found: ReadonlyMap<number, Meant>,
  [own, model, ...forms]: readonly ReadonlyMap<number, Meant>[],
): Unclear {
  if (!own || !model) return new Map()
  const writers = [model, ...forms.filter(({ size }) => size > model.size)]
  const taken = new Set(found.values())
  return new Map(
    writers
      .filter(({ size }) => size >= own.size)
      .flatMap((writer) =>
        [...writer].flatMap(([place, other]) => {
          const field = found.get(place)
          return field && !taken.has(other) ? [[place, [field, other]] as const] : []
        }),
      ),
  )
}

interface Known extends Pick<ImportWords, 'titlesOf'> {
  fields: readonly ImportField[]
  pointed: ReadonlyMap<number, ImportField>
}

/** A title that lines share with their head is theirs where it stands behind others of them: 数量, 单价, 金额. */
function takeLines(
  found: Map<number, Meant>,
  titles: readonly string[],
  { fields, pointed, titlesOf }: Known,
): void {
  const taken = new Set([...found.values(), ...pointed.values()])
  let body: string | undefined
  for (const [place, title] of titles.entries()) {
    const open = fields.filter((field) => body && field.body === body && !taken.has(field))
    const shortTitles = (field: ImportField) => titlesOf(field).map((text) => text.replace(/^.*\./, ''))
    const own = meantBy([title], open, shortTitles).get(0)
    if (own) {
      found.set(place, own)
      taken.add(own)
    }
    const field = pointed.get(place) ?? found.get(place)
    if (field) body = isImportField(field) ? field.body : undefined
  }
}

export function columnOf(field: ImportField): Column {
  const { name, title, required, filled, lent } = field
  return {
    field: name,
    title,
    bnull: required ? '0' : '1',
    ...columnSettings(field),
    ...(filled && {
      refflag: filled.by,
      referfield: filled.from,
      linkkey: filled.by === name ? '是' : '否',
      mayDiffer: !filled.isFixed,
      isLent: lent.length > 0,
    }),
  }
}

function columnSettings(field: ImportField): { type: string; [setting: string]: unknown } {
  const { name, type, isSeveral = type === 'list', precision, filled, textEditor } = field
  const choices = choicesOf(field)
  // Where forms differ, the check knows which values one of them takes.
  const [limits, ...others] = field.limits
  const { min = '', max = '', length = '' }: Record<string, unknown> = (!others.length && limits) || {}
  if (filled?.by === name)
    return { type: '参照', reftype: filled.type, brefcheck: filled.takesOthers ? '否' : '是' }
  if (choices)
    return {
      type: '枚举',
      enumlist: choices,
      ...(isSeveral && { multiple: true }),
      mayAdd: field.takesOthers,
    }
  if (isNumber(field)) return { type: sourceTypes.number, digital: precision, min, max }
  const { offered = [], isDependent } = field
  return {
    type: columnTypeOf(field),
    length,
    edittype: textEditor,
    pattern: field.datePattern,
    ...(offered.length && offered.length <= mostNamed && !isDependent && { enumlist: offered }),
  }
}

/** Pages get the names of codes among texts with each file, unless a query gives too many. */
const mostNamed = 1000

/** A look-up of an empty cell gives 0, which is no date. */
const dateTypes = new Set(['日期', '时间'])

/**
 * A merged amount belongs to its lines together: each of them would add it to the sum. What a reference fills, such as
 * a price, tells something of each line.
 */
const isSharedOnce = ({ field, type, refflag }: Column) =>
  type === sourceTypes.number && field.includes('.') && refflag === undefined

/** A row of a file by the fields of its columns, which stand at these places. */
export function rowOf(
  { cells, repeated }: ReadRow,
  columns: readonly Column[],
  places: readonly number[],
): Record<string, unknown> {
  return Object.fromEntries(
    columns.map((column, index) => {
      const { field, type } = column
      const place = places[index] ?? -1
      // An empty cell would be computed.
      if (repeated.includes(place) && isSharedOnce(column)) return [field, 0]
      const cell = cells[place] ?? ''
      return [field, cell === 0 && dateTypes.has(type) ? '' : cell]
    }),
  )
}
