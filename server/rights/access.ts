import type { Access } from '../company/access'
import { companyOf } from '../company/company'
import { rightsOf, type Source } from '../company/source'
import { refuse } from '../core/operation'
import { isClosedTo, mayUse } from '../core/rights'
import { mayOpen, type Caller } from './forms'
import { formsOf, type Form } from './stored-forms'

/** What names nobody, or a form that is gone, is for administrators. */
function hasAccess(access: Access | undefined, { db, user }: Caller): boolean {
  const rights = typeof access === 'object' ? formsOf(db).get(access.form)?.rights : access
  return mayUse(user, rights || 'admin')
}

/** Whether the caller may read rows of a list or reference, whatever page shows them. */
export const mayUseSource = (source: Pick<Source, 'rights' | 'origins'>, caller: Caller): boolean =>
  !rightsOf(source).some((rights) => isClosedTo(caller.user, rights)) &&
  (typeof source.rights !== 'object' || hasAccess(source.rights, caller))

/** Whether the caller gets to see anything in a form: not where its records are closed to them, or all that it lists. */
export function showsAnything({ models, lists, definitions }: Form, caller: Caller): boolean {
  const company = companyOf(caller.db)
  if (models.some((code) => isClosedTo(caller.user, company.models.get(code)?.rights))) return false
  const sources = lists.flatMap((name) => company.lists.get(name) ?? [])
  const hasOthers = !sources.length || sources.length < definitions.length
  return hasOthers || sources.some((source) => mayUseSource(source, caller))
}

/** Whether the caller may open the form that is named, if only by a task. */
export function opensFormOf(access: Access, caller: Caller): boolean {
  const form = typeof access === 'object' ? formsOf(caller.db).get(access.form) : undefined
  return form !== undefined && mayOpen(form, caller)
}

export function checkAccess(access: Access | undefined, caller: Caller): void {
  if (!hasAccess(access, caller)) refuse('没有使用这项功能的权限')
}
