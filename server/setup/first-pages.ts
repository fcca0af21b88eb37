import { companyOf } from '../company/company'
import type { DataModel } from '../company/model'
import type { Db } from '../core/database'
import { moveKept } from '../forms/kept-for-grids'
import { formsNamed, linksIn, namedForm } from '../frame/menu-pages'
import { sourceAsShown } from '../form-words/shown-fields'
import { formsWithModel } from '../rights/forms'
import { formsOf } from '../rights/stored-forms'
import { followDesign, isMade, madePath, type FormFile } from './form-files'
import { listForm, referenceForm } from './list-forms'
import { recordForm } from './record-form'

/**
 * Makes the pages that menus name and nobody has designed, from the list or the data model of that name, and the windows
 * of references. They follow their models until a designer saves one: from then on it is a design like any other.
 */
export function makeFirstPages(db: Db, now: Date): void {
  const company = companyOf(db)
  const { models, lists, refers } = company
  const make = (id: string, form: FormFile) => followDesign(db, madePath(id), id, form, now)
  /** What the forms over its records show as files, pictures or formatted text. */
  const drawnFieldsOf = (model?: DataModel) =>
    new Set(
      formsWithModel(db, model?.code ?? '').flatMap(({ uses }) => uses.drawnFields.map(({ name }) => name)),
    )
  const recordFormOf = (code: string) => (isMade(db, code) ? code : formsNamed(db, code).record)

  const named = linksIn(company).map(({ address }) => {
    const { name = '', isRecord } = namedForm(address) ?? {}
    const list = isRecord && models.has(name) ? undefined : lists.get(name)
    return { list, model: list?.model ?? models.get(name) }
  })
  // Other pages may lead to those that no menu names any more.
  const made = [...formsOf(db).values()]
    .filter(({ id }) => isMade(db, id))
    .map((form) => ({ list: lists.get(form.lists[0] ?? ''), model: models.get(form.models[0] ?? '') }))
  const pages = [...named, ...made]
  // A list opens its records in the form of their model. These come first: a list gives way to them.
  for (const { model } of pages) {
    if (!model) continue
    const { code } = model
    if (lists.has(code) && isMade(db, code) && formsNamed(db, code).list === code)
      moveKept(db, code, `${code}-list`)
    make(recordFormOf(code), recordForm(model))
  }
  for (const { list } of pages)
    if (list)
      make(
        formsNamed(db, list.name).list,
        listForm(
          sourceAsShown(db, list),
          list.model && recordFormOf(list.model.code),
          drawnFieldsOf(list.model),
        ),
      )
  for (const refer of refers.values()) {
    const { name, rights } = refer
    make(
      typeof rights === 'object' ? rights.form : `form_refer_${name}`,
      referenceForm(sourceAsShown(db, refer), drawnFieldsOf(refer.model)),
    )
  }
}
