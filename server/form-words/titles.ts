import { fieldPath } from '../../common/following-fields'
import { sectionsOf, withFields, type DataModel } from '../company/model'
import type { Db } from '../core/database'
import { speakingForms } from '../rights/forms'
import type { Form } from '../rights/stored-forms'

/** The form whose titles count: where several speak, the model does. */
function titling(db: Db, model: DataModel, asking?: string): Form | undefined {
  const [form, ...others] = speakingForms(db, model.code, asking)
  return others.length ? undefined : form
}

/**
 * What people read at the fields of a record, by their paths: the titles of the form that speaks for it. Where it gives two
 * fields of the head or a body one title, the model tells them apart. One that the form leaves out gives way to those that
 * it shows, and has its code behind its title.
 */
export function titlesIn(db: Db, model: DataModel, asking?: string): ReadonlyMap<string, string> {
  const { shown: fields = [] } = titling(db, model, asking)?.uses ?? {}
  // Of a field that stands there twice, the first counts, as on paper.
  const shown = new Map([...fields].reverse().map(({ field, title }) => [field, title]))
  return new Map(
    sectionsOf(model).flatMap(({ body, fields }) => {
      const given = fields.flatMap(({ name }) => shown.get(fieldPath(body, name)) || [])
      const isAlone = (title: string) => given.filter((other) => other === title).length === 1
      return fields.map(({ name, title: own }) => {
        const path = fieldPath(body, name)
        const title = shown.get(path) || ''
        if (isAlone(title)) return [path, title] as const
        return [path, isAlone(own) ? `${own} ${name}` : own] as const
      })
    }),
  )
}

/** The model in the words of that form, which also names the record and its tables: for whoever shows or tells people something. */
export function withTitles(db: Db, model: DataModel, asking?: string): DataModel {
  const titles = titlesIn(db, model, asking)
  const form = titling(db, model, asking)
  const worded = withFields(model, ({ body, fields }) =>
    fields.map((field) => ({ ...field, title: titles.get(fieldPath(body, field.name)) ?? field.title })),
  )
  const bodies = worded.bodies?.map((body) => {
    const isRenamed = ([name, title]: readonly [string, string]) => name === body.name && title !== body.title
    return { ...body, title: form?.uses.tables.find(isRenamed)?.[1] ?? body.title }
  })
  return { ...worded, title: form?.title || model.title, ...(bodies && { bodies }) }
}
