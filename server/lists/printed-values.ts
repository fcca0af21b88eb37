import { fieldPath } from '../../common/following-fields'
import type { DataModel, ModelBody, ModelField } from '../company/model'
import type { Db, Row, SqlValue } from '../core/database'
import { markup } from '../core/page'
import { fileNamed, isMadeUp } from '../files/holders'
import { isReader } from '../files/owners'
import type { StoredRecord } from '../records/store'
import { inputsOf } from '../rights/field-inputs'
import { formsWithModel, type Caller } from '../rights/forms'
import { offeredChoices } from './queried-choices'

const pictureText = /^data:image\//i
const pictureFile = /\.(?:jpe?g|png|gif|bmp|webp|svg)$/i

/** Whether a text is a picture by itself: a part of it is nothing. */
export const isPicture = (value: string): boolean => pictureText.test(value)

const picture = (address: string, name = '') => `<img src="${markup(address)}" alt="${markup(name)}">`

/** What paper shows in place of a text that names a file or is a picture; nothing for all others. */
function fileMarkup(value: string, { db, user }: Caller): string | undefined {
  if (isPicture(value)) return picture(value)
  const file = isMadeUp(value) ? fileNamed(db, value) : undefined
  if (!file || !isReader(db, user, file)) return undefined
  const address = `/plat/storedfile?name=${encodeURIComponent(file.stored_name)}`
  return pictureFile.test(file.name) ? picture(address, file.name) : markup(file.name)
}

/** The model of these records, with the choices that only its forms have. */
export async function withDesignedChoices(
  caller: Caller,
  model: DataModel,
  records: readonly StoredRecord[],
): Promise<DataModel> {
  const inputs = inputsOf(caller.db, model)
  async function named(fields: ModelField[], rows: readonly Row[], body = ''): Promise<ModelField[]> {
    const found: ModelField[] = []
    for (const field of fields) {
      const own = inputs.get(fieldPath(body, field.name)) ?? []
      const offered = field.choices ? [] : await offeredChoices(caller, own)
      // There may be thousands, and each value is looked up among them.
      const values = offered.length ? rows.map((row) => String(row[field.name] ?? '')) : []
      const chosen = new Set(values.flatMap((value) => [value, ...value.split(',')]))
      const choices = offered.filter(({ code }) => chosen.has(code))
      found.push(choices.length ? { ...field, choices } : field)
    }
    return found
  }
  const heads = records.map(({ head }) => head)
  const bodies: ModelBody[] = []
  for (const body of model.bodies ?? []) {
    const rows = records.flatMap((record) => record.bodies[body.name] ?? [])
    bodies.push({ ...body, fields: await named(body.fields, rows, body.name) })
  }
  return { ...model, fields: await named(model.fields, heads), bodies }
}

/** The fields in which forms have formatted text, among others that are drawn. */
const drawnFields = (db: Db, models: readonly DataModel[]): ReadonlySet<string> =>
  new Set(models.flatMap(({ code }) => formsWithModel(db, code)).flatMap(({ uses }) => uses.drawnFields))

const signs: Readonly<Record<string, string>> = {
  lt: '<',
  gt: '>',
  quot: '"',
  '#39': "'",
  nbsp: ' ',
  amp: '&',
}
const plain = (text: string) =>
  text.replace(/&(lt|gt|quot|#39|nbsp|amp);/g, (_, sign: string) => signs[sign] ?? '')

/** Formatted text as its lines and pictures. Nothing else of what somebody has written becomes markup again. */
const formattedMarkup = (text: string): string =>
  text
    .split(/(<img\b[^<>]*>)/i)
    .map((piece, at) => {
      const [, address] = (at % 2 && /\ssrc="([^"]*)"/i.exec(piece)) || []
      return address === undefined ? markup(plain(linesOf(piece))) : picture(plain(address))
    })
    .join('')
    .trim()

const linesOf = (text: string) =>
  text
    .replace(/<li\b[^<>]*>/gi, '• ')
    .replace(/<br\b[^<>]*>|<\/(?:p|div|h\d|li|tr|pre|blockquote)>/gi, '\n')
    .replace(/<\/?[a-z][^<>]*>/gi, '')

/** How values of these models' records are drawn on paper, where that is more than a text. */
export function drawnValues(caller: Caller, models: readonly DataModel[]) {
  const drawn = drawnFields(caller.db, models)
  return ({ name, type }: ModelField, value: SqlValue): string | undefined => {
    if (type !== 'text' || typeof value !== 'string') return undefined
    return (
      fileMarkup(value, caller) ?? (drawn.has(name) && /<\w/.test(value) ? formattedMarkup(value) : undefined)
    )
  }
}
