import { columnFor, type DataModel, type ModelField } from '../company/model'
import type { Db } from '../core/database'
import { formsWithModel } from '../rights/forms'

/** A field of a record as one column of an import file, whose rows hold head and body together. */
export interface ImportField extends ModelField {
  /** The body that it belongs to; none for the head. */
  body?: string
  /** Its name in that body, or in the head. */
  own: string
  required: boolean
  /** The reference that fills it: the column that holds the key, and the reference row's column. */
  filled?: { by: string; type: string; from: string }
}

/** Rows with the same text in this column make one record. */
export const linkField = { name: 'link_id', title: '单据序号' }

export function importFields(db: Db, model: DataModel): ImportField[] {
  const required = requiredFields(db, model)
  const fieldsOf = (fields: ModelField[], body?: string, taken: string[] = []): ImportField[] => {
    const nameOf = (own: string) => (body ? `${body}.${own}` : own)
    const section = model.bodies?.find(({ name }) => name === body)?.title ?? ''
    return fields.map((field) => {
      const name = nameOf(field.name)
      const source = fields.find((other) => other.refer?.to.split(',').includes(field.name))
      const from = source && columnFor(source, field.name)
      return {
        ...field,
        name,
        own: field.name,
        title: taken.includes(field.title) ? `${section}.${field.title}` : field.title,
        required:
          field.value === undefined && (required.has(name) || (name === model.key && !model.numbering)),
        ...(body && { body }),
        ...(source?.refer && from && { filled: { by: nameOf(source.name), type: source.refer.type, from } }),
      }
    })
  }
  const found = fieldsOf(model.fields)
  for (const { name, fields } of model.bodies ?? []) {
    const taken = found.map(({ title }) => title)
    found.push(...fieldsOf(fields, name, taken))
  }
  return found
}

/** What the forms of a model want filled. */
function requiredFields(db: Db, model: DataModel): Set<string> {
  const bodies = new Set(model.bodies?.map(({ name }) => name))
  return new Set(
    formsWithModel(db, model.code).flatMap(({ uses }) => [
      ...uses.requiredInputs.filter(({ datasource }) => !bodies.has(datasource)).map(({ field }) => field),
      ...uses.requiredColumns
        .filter(({ datasource }) => bodies.has(datasource))
        .map(({ datasource, field }) => `${datasource}.${field}`),
    ]),
  )
}
