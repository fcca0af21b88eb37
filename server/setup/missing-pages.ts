/** Pages that nobody can use, because the company's files lack or have lost what they show. */
import { companyOf, type Company } from '../company/company'
import type { Db } from '../core/database'
import { isPage, linksIn, namedForm, pageOf, type MenuLink } from '../frame/menu-pages'
import { formsOf, type Form } from '../rights/stored-forms'
import { isMade } from './form-files'

/** Each missing form or file in a line, with what asks for it. */
export function missingPages(db: Db): string[] {
  const all = linksIn(companyOf(db))
  const links = new Map<string, MenuLink[]>()
  for (const link of all) {
    const form = namedForm(pageOf(db, link.address))?.name
    if (form) links.set(form, [...(links.get(form) ?? []), link])
  }
  const missing = [...links].filter(([form]) => !db.has('select 1 from forms where id = ?', form))
  return [
    ...all
      .filter(({ address }) => !isPage(address))
      .map(
        (link) =>
          `${namesOf([link])} opens "${link.address}", which is no page: that of a list or a form is "#/show?formid=" and its name`,
      ),
    ...missing.map(
      ([form, naming]) =>
        `${namesOf(naming)} opens the form "${form}", but there is no form, list or data model of that name`,
    ),
    ...Array.from(
      lostFiles(db, links),
      ([file, users]) =>
        `${file} is gone, but still asked for by ${[...users].join(', ')}: put the file back, or take out what asks for it`,
    ),
  ]
}

const namesOf = (links: MenuLink[]) => links.map(({ file, name }) => `"${name}" in ${file}`).join(' and ')

/** The files that forms show and the company has no more, with these forms. */
function lostFiles(db: Db, links: ReadonlyMap<string, MenuLink[]>): Map<string, Set<string>> {
  const found = new Map<string, Set<string>>()
  for (const form of formsOf(db).values()) {
    const inMenus = namesOf(links.get(form.id) ?? [])
    // A page that a start has made stays when its list goes, and matters as long as a menu names it.
    const user = isMade(db, form.id) ? inMenus : `the form "${form.title}"${inMenus && ` (${inMenus})`}`
    if (!user || form.isSuspended) continue
    for (const file of lostFilesOf(form, companyOf(db)))
      found.set(file, (found.get(file) ?? new Set()).add(user))
  }
  return found
}

function lostFilesOf({ definitions, uses }: Form, company: Company): string[] {
  const { models, lists, refers } = company
  const references = [...uses.inputs, ...uses.columns].map(({ reference }) => reference?.type)
  const sources = [
    ...definitions.flatMap(({ ctype, cvoucherno, clistcode, crefertype }) => {
      if (ctype === 'datamodel') return { folder: 'models', known: models, code: cvoucherno }
      if (ctype === 'datalist') return { folder: 'lists', known: lists, code: clistcode?.toLowerCase() }
      return ctype === 'refer' ? { folder: 'refers', known: refers, code: crefertype?.toLowerCase() } : []
    }),
    ...references.map((type) => ({ folder: 'refers', known: refers, code: type?.toLowerCase() })),
  ]
  return sources.flatMap(({ folder, known, code }) =>
    code && !known.has(code) ? `${folder}/${code}.json` : [],
  )
}
