import { companyOf, type Company, type MenuEntry } from '../company/company'
import type { Db } from '../core/database'
import type { Tile } from '../../common/wire/frame'
import { storeFormFile, type FormFile } from './form-files'
import { listForm, referenceForm } from './list-forms'
import { recordForm } from './record-form'

/**
 * Makes the pages that menus name and nobody has designed, from the list or the data model of that name, and the windows
 * of references. Each is made once: from then on it is a design like any other.
 */
export function makeFirstPages(db: Db): void {
  const company = companyOf(db)
  const { models, lists, refers } = company
  function make(id: string, form: () => FormFile): void {
    if (db.one('select 1 from forms where id = ?', id)) return
    const { changes } = db.run('insert or ignore into taken_files (path) values (?)', `first/${id}`)
    if (changes) storeFormFile(db, id, form())
  }
  for (const id of formsInMenus(company)) {
    const list = lists.get(id)
    if (list) make(id, () => listForm(list))
    // A list opens its records in the form of their model.
    const model = list?.model ?? models.get(id)
    if (model) make(model.code, () => recordForm(model))
  }
  for (const refer of refers.values()) {
    const { name, rights } = refer
    make(typeof rights === 'object' ? rights.form : `form_refer_${name}`, () => referenceForm(refer))
  }
}

function formsInMenus({ menu, mobileMenu }: Company): Set<string> {
  const addresses = [...pagesOf(menu), ...addressesOf(mobileMenu)]
  return new Set(addresses.flatMap((address) => /#\/show\?formid=([\w-]+)/.exec(address)?.[1] ?? []))
}

const pagesOf = (entries: MenuEntry[] = []): string[] =>
  entries.flatMap(({ page = '', items }) => [page, ...pagesOf(items)])

const addressesOf = (tiles: Tile[] = []): string[] =>
  tiles.flatMap(({ url = '', children }) => [url, ...addressesOf(children)])
