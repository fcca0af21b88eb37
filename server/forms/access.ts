import { refuse, type User } from '../core/operation'
import { mayUse } from '../core/rights'
import { forms, mayOpen, type Caller } from './forms'

/**
 * Who may use what is asked for without a form, such as an action, an export or a reference: rights joined by ",",
 * or whoever has the right of this form, so that closing the form closes it too.
 */
export type Access = string | { form: string }

/** What names nobody, or a form that is gone, is for administrators. */
export function hasAccess(access: Access | undefined, user: User): boolean {
  const rights = typeof access === 'object' ? forms.get(access.form)?.rights : access
  return mayUse(user, rights ?? 'admin')
}

/** Whether the caller may open the form that is named, if only by a task. */
export function opensFormOf(access: Access, caller: Caller): boolean {
  const form = typeof access === 'object' ? forms.get(access.form) : undefined
  return form !== undefined && mayOpen(form, caller)
}

export function checkAccess(access: Access | undefined, user: User): void {
  if (!hasAccess(access, user)) refuse('没有使用这项功能的权限')
}
