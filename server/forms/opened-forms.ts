import { walkStored } from '../../common/design'
import { say, type Sentence } from '../../common/sentence'
import { companyOf } from '../company/company'
import type { Db } from '../core/database'
import { sayOf } from '../core/said'
import { openedForms } from '../design-reading/opened-forms'
import { partlyShown, wholePage } from '../frame/menu-pages'
import { formsOf } from '../rights/stored-forms'

/** Forms that a design opens and that there aren't, or that lack their charts there: whoever clicks would be told, or left without. */
export function lostForms(db: Db, design: unknown[]): Sentence[] {
  const opened = openedForms(design)
  const lost = opened.filter(({ id }) => !formsOf(db).has(id))
  const partly = opened.flatMap(({ address = '' }) => {
    const whole = wholePage(db, address)
    return whole === address ? [] : [whole]
  })
  return [
    ...sayOf(
      lost.map(({ id }) => id),
      (names) => say`窗体 ${names} 不存在，点击后不能打开`,
    ),
    ...partlyShown(partly),
  ]
}

/** The same of pictures with areas to click: a page without them stays empty there. */
export const lostImageMenus = (db: Db, list: unknown[]): Sentence[] =>
  [...walkStored(list)].flatMap(({ type, datasource }) =>
    type === 'imgmenu' && datasource && !companyOf(db).imageMenus.has(datasource)
      ? [say`图片菜单[${datasource}]不存在`]
      : [],
  )
