/*
 * Tells a designer what suspending a form touches: the running approvals that were submitted in
 * it, counted in the database, and the menus and pages that still open it. Either sentence is left
 * out when there is nothing to tell.
 */
import { say, type Sentence } from '../../common/sentence'
import { companyOf } from '../company/company'
import type { Db } from '../core/database'
import { linksIn, namedForm, pageOf } from '../frame/menu-pages'
import { formsOf } from '../rights/stored-forms'

/** What a form takes with it that is suspended, for its designer: who waits for it, and what still leads there. */
export function lostWith(db: Db, form: string): Sentence[] {
  const waiting = db.value<number>(
    'select count(*) as count from flow_runs where form = ? and running = 1',
    form,
  )
  const places = placesOpening(db, form)
  return [
    ...(waiting ? [say`审批中的${waiting}张单据是在这张表单中提交的，审批人和提交人仍可以打开它们`] : []),
    ...(places.length ? [say`${places}仍会打开这张表单，点击的人会看到“该功能暂停使用”`] : []),
  ]
}

function placesOpening(db: Db, form: string): Sentence[] {
  const menus = linksIn(companyOf(db))
    .filter(({ address }) => namedForm(pageOf(db, address))?.name === form)
    .map(({ name }) => name)
  // A page that opens itself is no way in from elsewhere, and a suspended page leads nobody here.
  const pages = [...formsOf(db).values()].filter(
    ({ id, isSuspended, uses }) => id !== form && !isSuspended && uses.opened.has(form),
  )
  // Several links may share a name, so the set keeps a menu from being told twice.
  return [
    ...[...new Set(menus)].map((name) => say`菜单“${name}”`),
    ...pages.map(({ title }) => say`窗体“${title}”`),
  ]
}
