import { isOn, walkStored, type ControlDescriptor } from '../../common/design'
import { fieldOf } from '../../common/fields/field'
import { say, type Sentence } from '../../common/sentence'
import { companyOf } from '../company/company'
import type { Db } from '../core/database'
import { sayOf } from '../core/said'
import { formsOf } from '../rights/stored-forms'

/** The ids of the forms that links and references open, wherever in a design they stand. */
export function openedForms(part: unknown): unknown[] {
  if (typeof part !== 'object' || part === null) return []
  const { islink, linkformid } = part as Record<string, unknown>
  const { holds, settings } = fieldOf(part as ControlDescriptor)
  const isReference = holds === 'reference' && isOn(settings.autorefer)
  const own = [isOn(islink) && linkformid, isReference && settings.referformid]
  return [...own, ...Object.values(part).flatMap(openedForms)]
}

/** Those that there aren't: whoever clicks there would be told. */
export function lostForms(db: Db, list: unknown[]): Sentence[] {
  const ids = openedForms(list).filter((id): id is string => typeof id === 'string' && id !== '')
  const lost = ids.filter((id) => !formsOf(db).has(id))
  return sayOf(lost, (names) => say`窗体 ${names} 不存在，点击后不能打开`)
}

/** The same of pictures with areas to click: a page without them stays empty there. */
export const lostImageMenus = (db: Db, list: unknown[]): Sentence[] =>
  [...walkStored(list)].flatMap(({ type, datasource }) =>
    type === 'imgmenu' && datasource && !companyOf(db).imageMenus.has(datasource)
      ? [say`图片菜单[${datasource}]不存在`]
      : [],
  )
