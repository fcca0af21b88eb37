import type { DateForm } from '../../common/fields/field'
import type { EditType } from '../../common/fields/input-kinds'
import type { InputLimits } from '../../common/input-limits'
import type { Words } from '../../common/sentence'
import type { TextForm } from '../../common/text-forms'
import { companyOf } from '../company/company'
import { columnFor, decimalsOf, type DataModel, type ModelField } from '../company/model'
import { holdsText } from '../company/where'
import type { Db } from '../core/database'
import { codesOf } from '../form-words/codes'
import { inputsOf, severalIn, sourcesIn, takesOthers, type FieldInput } from '../form-words/field-inputs'
import { speakingForms, type Caller } from '../rights/forms'
import { hasDependentChoices, lookedUp } from '../form-words/queried-choices'
import { withTitles } from '../form-words/titles'

/** A field of a record as one column of an import file, whose rows hold head and body together. */
export interface ImportField extends ModelField {
  /** The body that it belongs to; none for the head. */
  body?: string
  /** Its name in that body, or in the head. */
  own: string
  /** What its model calls it, which lists say too, and then each other form in use: sheets come from all of them. */
  elsewhere?: readonly string[]
  /** What others call those choices that the form has no names for: older files and lists say so. */
  formerChoices?: NonNullable<ModelField['choices']>
  required: boolean
  /** A form demands it in some records, and nobody knows here in which. */
  isAskedSometimes: boolean
  /** What the calendars of all forms pick. */
  dateKind?: DateForm['kind'] | undefined
  /** How its dates are written, where a form asks for years or months. */
  datePattern?: string | undefined
  /** When one of its texts was written, if they tell that this was last year. */
  writtenOn?: (text: string) => Date | undefined
  /** What the inputs of the forms let in. One that sets no limits lets in everything. */
  limits: (InputLimits | undefined)[]
  /** The same of the forms that texts must have, as regular expressions. */
  patterns: (string | undefined)[]
  /** The form that all of them give its texts, and the editor that has them, too. */
  textForm?: TextForm | undefined
  textEditor?: EditType | undefined
  /** People may write words of their own beside its choices. */
  takesOthers: boolean
  /** Several of them are stored in the order in which forms offer them. */
  isInOrder: boolean
  /** What forms call its values, where it takes others, too, or several of them. */
  offered?: ModelField['choices']
  /** Why these can't be read: nobody knows then which texts are names. */
  unread?: Words
  /** There may be others, which depend on the rest of the record. */
  isDependent?: boolean
  /** The reference that fills it: the column that holds the key, and the reference row's column. */
  filled?: Filling
  /** Others bring it along where it gets nothing of its own, as a customer brings a salesperson. */
  lent: Lending[]
}

/** The column that holds the key of a reference, and a column of its rows. */
interface Lending {
  by: string
  from: string
}

interface Filling extends Lending {
  type: string
  /** It can't differ from the reference row: no form lets users write there, or they look the row up by it. */
  isFixed: boolean
  /** Its value alone tells which row is meant: the code, and the name that references have next to it. */
  isKey: boolean
  /** The reference may not know what its key column holds. */
  takesOthers: boolean
}

/** Rows with the same text in this column make one record. */
export const linkField = { name: 'link_id', title: '单据序号' }

/** What is the same in all forms. */
const common = <Value>([first, ...others]: readonly Value[]): Value | undefined =>
  others.every((other) => other === first) ? first : undefined

/** What those say who say anything, where they agree. */
const agreed = <Value>(said: readonly (Value | undefined)[]): Value | undefined =>
  common(said.filter((value) => value !== undefined))

/** Texts are dates where people pick them in calendars alone. */
function typeIn({ type }: ModelField, inputs: readonly FieldInput[]): ModelField['type'] {
  const kind = type === 'text' ? common(inputs.map(({ dateKind }) => dateKind)) : undefined
  if (!kind || kind === 'time') return type
  return kind === 'datetime' ? kind : 'date'
}

/** Whoever imports, with the form in which they do. */
export type Importer<Context = Caller> = Context & { formid?: string }

/** Where nobody says in which form they import, only what all forms demand is demanded. */
export function importFields({ db, formid }: Importer<{ db: Db }>, model: DataModel): ImportField[] {
  const inputs = inputsOf(db, model, formid)
  const forms = speakingForms(db, model.code, formid)
  const others = speakingForms(db, model.code).filter(({ id }) => id !== formid)
  const [titles = [], ...elsewhere] = [
    withTitles(db, model, formid),
    model,
    ...others.map(({ id }) => withTitles(db, model, id)),
  ].map(headingsOf)
  const codes = codesOf(db, model, formid)
  const fieldsOf = (fields: ModelField[], before: number, body?: string): ImportField[] => {
    const nameOf = (own: string) => (body ? `${body}.${own}` : own)
    const inputsAt = (own: string) => inputs.get(nameOf(own)) ?? []
    const sourcesOf = sourcesIn(fields, inputsAt)
    return fields.map((field, place): ImportField => {
      const name = nameOf(field.name)
      const own = inputsAt(field.name)
      const { source, lenders } = sourcesOf(field.name)
      const from = source && columnFor(source, field.name)
      const codeColumn = source && columnFor(source, source.name)
      const nameColumn = source?.refer.from.split(',').find((column) => column !== codeColumn)
      const isDemanded = forms.every((form) =>
        own.some((input) => input.form === form && input.demanded === 'always'),
      )
      const isRequired = (forms.length > 0 && isDemanded) || (name === model.key && !model.numbering)
      const required = field.value === undefined && isRequired
      const titleIn = (all: readonly string[]) => all[before + place] ?? field.title
      const { offered, meant, isChosen } = codes(field, body)
      const isClosed = isChosen && (field.choices !== undefined || field.type === 'text')
      const isSeveral = holdsText(field) ? severalIn(own) : undefined
      return {
        ...field,
        type: typeIn(field, own),
        ...(isSeveral !== undefined && { isSeveral }),
        choices: isClosed ? offered : undefined,
        ...(!isClosed && field.type !== 'flag' && offered.length && { offered }),
        takesOthers: takesOthers(own),
        isInOrder: own.some((input) => input.isInOrder),
        elsewhere: elsewhere.map(titleIn),
        formerChoices: meant,
        precision: decimalsOf(field) ?? agreed(own.map(({ precision }) => precision)),
        dateKind: agreed(own.map(({ dateKind }) => dateKind)),
        datePattern: agreed(own.map(({ datePattern }) => datePattern)),
        name,
        own: field.name,
        title: titleIn(titles),
        required,
        isAskedSometimes: field.value === undefined && !required && own.some(({ demanded }) => demanded),
        limits: own.map(({ limits }) => limits),
        patterns: own.map(({ pattern }) => pattern),
        ...(field.type === 'text' && {
          textForm: common(own.map(({ limits }) => (limits?.kind === 'text' ? limits.textForm : undefined))),
          textEditor: common(own.map(({ textEditor }) => textEditor)),
        }),
        lent: lenders.flatMap((lender) => {
          const column = columnFor(lender, field.name)
          return column ? { by: nameOf(lender.name), from: column } : []
        }),
        ...(body && { body }),
        ...(source &&
          from && {
            filled: {
              by: nameOf(source.name),
              type: source.refer.type,
              from,
              isKey:
                source.name === field.name ||
                (field.type === 'text' && from === nameColumn) ||
                companyOf(db).refers.get(source.refer.type.toLowerCase())?.key === from,
              isFixed: source.name === field.name || !own.some(({ isOpen }) => isOpen),
              takesOthers: source.takesOthers,
            },
          }),
      }
    })
  }
  const found = fieldsOf(model.fields, 0)
  for (const { name, fields } of model.bodies ?? []) found.push(...fieldsOf(fields, found.length, name))
  return found
}

/** What sheets call the fields of a record, one after another: a column of lines also names their table where it would pass for another. */
function headingsOf({ fields, bodies = [] }: DataModel): string[] {
  const titles = fields.map(({ title }) => title)
  for (const { title: table, fields: columns } of bodies) {
    const taken = new Set(titles)
    titles.push(...columns.map(({ title }) => (taken.has(title) ? `${table}.${title}` : title)))
  }
  return titles
}

export type FilledField = ImportField & Required<Pick<ImportField, 'filled'>>

/** The fields that tell by themselves which row of a reference is meant, its own one first. */
export function keysOf(fields: readonly ImportField[], reference: string): FilledField[] {
  return fields
    .filter((field): field is FilledField => field.filled?.by === reference)
    .filter(({ filled }) => filled.isFixed && filled.isKey)
    .sort((one, other) => Number(other.name === reference) - Number(one.name === reference))
}

/** The same for files, which say what people read on the forms. */
export async function fieldsOfFiles(caller: Importer, model: DataModel): Promise<ImportField[]> {
  const inputs = inputsOf(caller.db, model, caller.formid)
  const fields = importFields(caller, model)
  for (const field of fields) {
    if (field.choices || field.type === 'flag' || field.offered) continue
    const own = inputs.get(field.name) ?? []
    const offered = await lookedUp(caller, own)
    if (!Array.isArray(offered)) field.unread = offered
    else if (offered.length) field.offered = offered
    field.isDependent = own.some(hasDependentChoices)
  }
  return fields
}
