import { walkStored } from '../../common/design'
import { say, type Sentence } from '../../common/sentence'
import { companyOf } from '../company/company'
import type { Db } from '../core/database'
import { sayOf } from '../core/said'
import { linkedForms } from '../design-reading/opened-forms'
import { formsOf } from '../rights/stored-forms'

/** Forms that links, references and addresses open and that there aren't: whoever clicks there would be told. */
export function lostForms(db: Db, list: unknown[]): Sentence[] {
  const lost = linkedForms(list).filter((id) => !formsOf(db).has(id))
  return sayOf(lost, (names) => say`窗体 ${names} 不存在，点击后不能打开`)
}

/** The same of pictures with areas to click: a page without them stays empty there. */
export const lostImageMenus = (db: Db, list: unknown[]): Sentence[] =>
  [...walkStored(list)].flatMap(({ type, datasource }) =>
    type === 'imgmenu' && datasource && !companyOf(db).imageMenus.has(datasource)
      ? [say`图片菜单[${datasource}]不存在`]
      : [],
  )
