import { companyOf, type Company, type MenuEntry } from '../company/company'
import type { Db } from '../core/database'
import type { Tile } from '../../common/wire/frame'
import type { DataModel } from '../company/model'
import { formsOf } from '../rights/stored-forms'
import { followDesign, isMade, madePath, type FormFile } from './form-files'
import { listForm, referenceForm } from './list-forms'
import { recordForm } from './record-form'

/**
 * Makes the pages that menus name and nobody has designed, from the list or the data model of that name, and the windows
 * of references. They follow their models until a designer saves one: from then on it is a design like any other.
 */
export function makeFirstPages(db: Db): void {
  const company = companyOf(db)
  const { models, lists, refers } = company
  const named = formsInMenus(company)
  const forEntry = formsInMenus(company, /[?&]isnew=/)
  /** Where a list and a model have one name, menus mean the list, unless they ask for a new record. */
  const listOf = (id: string) => (models.has(id) && forEntry.has(id) ? undefined : lists.get(id))
  const make = (id: string, form: FormFile) => followDesign(db, madePath(id), id, form)

  /** Records have the form that is called like their model, unless that is the page of a list. */
  function formOf({ code }: DataModel): string {
    const isDesigned = !isMade(db, code) && formsOf(db).get(code)?.models.includes(code)
    return named.has(code) && listOf(code) && !isDesigned ? `${code}-record` : code
  }

  for (const id of named) {
    const list = listOf(id)
    // A list opens its records in the form of their model.
    const model = list?.model ?? models.get(id)
    if (list) make(id, listForm(list, model && formOf(model)))
    if (model) make(formOf(model), recordForm(model))
  }
  for (const refer of refers.values()) {
    const { name, rights } = refer
    make(typeof rights === 'object' ? rights.form : `form_refer_${name}`, referenceForm(refer))
  }
}

/** Pages that menus name and that are not there. */
export function missingPages(db: Db): string[] {
  return [...formsInMenus(companyOf(db))].filter((id) => !db.one('select 1 from forms where id = ?', id))
}

function formsInMenus({ menu, mobileMenu }: Company, pattern = /./): Set<string> {
  const addresses = [...pagesOf(menu), ...addressesOf(mobileMenu)].filter((address) => pattern.test(address))
  return new Set(
    addresses.flatMap((address) => /#\/(?:show|pshow|scshow)\?formid=([\w-]+)/.exec(address)?.[1] ?? []),
  )
}

const pagesOf = (entries: MenuEntry[] = []): string[] =>
  entries.flatMap(({ page = '', items }) => [page, ...pagesOf(items)])

const addressesOf = (tiles: Tile[] = []): string[] =>
  tiles.flatMap(({ url = '', children }) => [url, ...addressesOf(children)])
