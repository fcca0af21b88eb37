import { fieldPath } from '../../common/following-fields'
import { sectionsOf, withFields, type DataModel } from '../company/model'
import type { Db } from '../core/database'
import { speakingForms } from '../rights/forms'

/**
 * What people read at the fields of a record, by their paths: the titles of the form that speaks for it. Where it gives two
 * fields of the head or a body one title, the model tells them apart. One that the form leaves out gives way to those that
 * it shows, and has its code behind its title.
 */
export function titlesIn(db: Db, model: DataModel, asking?: string): ReadonlyMap<string, string> {
  const [form, ...others] = speakingForms(db, model.code, asking)
  // Of a field that stands there twice, the first counts, as on paper.
  const shown = new Map(
    [...(others.length ? [] : (form?.uses.shown ?? []))].reverse().map(({ field, title }) => [field, title]),
  )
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

/** The model with these titles, and with that of the form itself: for whoever tells people there what is wrong. */
export function withTitles(db: Db, model: DataModel, asking?: string): DataModel {
  const titles = titlesIn(db, model, asking)
  const [form, ...others] = speakingForms(db, model.code, asking)
  const worded = withFields(model, ({ body, fields }) =>
    fields.map((field) => ({ ...field, title: titles.get(fieldPath(body, field.name)) ?? field.title })),
  )
  return { ...worded, title: (!others.length && form?.title) || model.title }
}
