import { walkStored, type ControlDescriptor } from '../../common/design'
import { say, type Sentence } from '../../common/sentence'
import { companyOf } from '../company/company'
import type { Db } from '../core/database'
import { sayOf } from '../core/said'
import { openedForms } from '../design-reading/opened-forms'
import type { OpenedForm } from '../design-reading/opening-scripts'
import { partlyShown, wholePage } from '../frame/menu-pages'
import { designOf, formsOf } from '../rights/stored-forms'

/**
 * Forms that a design opens and that there aren't, or that lack their charts or a record there: whoever clicks would be told,
 * or left without. `kind` is that of the design.
 */
export function lostForms(db: Db, design: unknown[], kind: string): Sentence[] {
  const opened = openedForms(design)
  const lost = opened.filter(({ id }) => !formsOf(db).has(id))
  const partly = opened.flatMap(({ address = '' }) => {
    const whole = wholePage(db, address)
    return whole === address ? [] : [whole]
  })
  const dialogs = opened.filter(({ address, type }) => !address && type !== '*')
  const empty = opened.filter((one) => opensEmpty(db, one))
  const isNew = ({ given = [] }: OpenedForm) => given.includes('isnew')
  const ids = (forms: readonly OpenedForm[]) => forms.map(({ id }) => id)
  return [
    ...sayOf(lost.map(withPlace), (names) => say`窗体 ${names} 不存在，点击后不能打开`),
    ...partlyShown(partly),
    ...sayOf(
      dialogs.flatMap(({ id, type }) => {
        const page = wholePage(db, `#/show?formid=${id}`)
        const isWhole = page.startsWith('#/show?') || (type && page.startsWith(pagesInDialogs[kind] ?? type))
        return isWhole ? [] : page
      }),
      (names) => say`请用 showDialog 的 src 打开 ${names}，否则图表等不会显示`,
    ),
    ...sayOf(
      ids(empty.filter((one) => !isNew(one))),
      (names) => say`窗体 ${names} 打开后没有单据：参数要有 key，如 {key:row.keyid}，新增时写 {isnew:1}`,
    ),
    ...sayOf(
      ids(empty.filter(isNew)),
      (names) =>
        say`窗体 ${names} 打开后不会新增单据，请在其“窗体格式加载后事件”中使用代码模板“打开时新增单据”`,
    ),
  ]
}

/** The id, with the title of the column or control whose setting it is. */
function withPlace({ id, namedIn }: OpenedForm): string {
  const { title, label } = Object(namedIn) as ControlDescriptor
  const place = title || label
  return place ? `${id}（${String(place)}）` : id
}

/** What dialogs of the type "portal" show, by the kind of the page that opens them. Those of forms ask for an address. */
const pagesInDialogs: Partial<Record<string, string>> = {
  data: '#/pshow?',
  part: '#/pshow?',
  screen: '#/scshow?',
}

/** Whether a form for records is given none, and nothing that its scripts would begin one with. */
function opensEmpty(db: Db, { id, given }: OpenedForm): boolean {
  const form = formsOf(db).get(id)
  if (!given || !form?.models.length || form.lists.length) return false
  const scripts = JSON.stringify(designOf(db, id)?.form ?? {})
  const isKnown = (name: string) => /^(?:key|sys_para)$/.test(name) || scripts.includes(name)
  return !given.some(isKnown) && (scripts.includes('formpara') || !/Voucher\w*\(/.test(scripts))
}

/**
 * Where a page with a list opens its records in one form here and in another there, and nothing chooses between them. Whoever
 * has copied such a page for another form may have left out some of its scripts.
 */
export function mixedForms(db: Db, page: string): Sentence[] {
  const { lists = [] } = formsOf(db).get(page) ?? {}
  const { form, list } = designOf(db, page) ?? {}
  const models = new Set(lists.flatMap((name) => companyOf(db).lists.get(name)?.model ?? []))
  if (!models.size) return []
  const opened = openedForms([form, list])
  const owners = new Map<unknown, string>()
  for (const control of walkStored(list))
    for (const part of partsIn(control)) owners.set(part, nameOf(control))
  return [...models].flatMap(({ code, title }) => {
    const found = opened.flatMap(({ id, namedIn }) => {
      const form = formsOf(db).get(id)
      return form?.models.includes(code) ? { form, namedIn } : []
    })
    const forms = [...new Set(found.map(({ form }) => form))]
    const isChosen = found.some((one) =>
      found.some(({ form, namedIn }) => namedIn === one.namedIn && form !== one.form),
    )
    if (forms.length < 2 || isChosen) return []
    const places = forms.map((form) => {
      const names = found.flatMap((one) => (one.form === form ? (owners.get(one.namedIn) ?? '页面') : []))
      return say`${form.title}（${[...new Set(names)]}）`
    })
    return say`“${title}”在本页由不同的表单打开，请检查事件脚本：${places}`
  })
}

/** All that stands in a part of a design, with itself. */
function partsIn(part: unknown): unknown[] {
  return [part, ...(typeof part === 'object' && part ? Object.values(part).flatMap(partsIn) : [])]
}

export const nameOf = ({ text, title, label, name, field, type }: ControlDescriptor) =>
  String(text || title || label || name || field || type)

const keepsUp = /\b(?:followRecords|refreshList|loadListData)\b/
const tells = /\b(?:tellLists|BroadcastChannel)\b/

/** Lists that go on showing old rows after somebody has saved a record in a form that their page opens. */
export function staleLists(db: Db, page: string): Sentence[] {
  const { lists } = companyOf(db)
  const designText = (id: string) => db.value('select design from forms where id = ?', id) ?? ''
  const { lists: shown = [], uses } = formsOf(db).get(page) ?? {}
  const models = new Set(shown.map((name) => lists.get(name)?.model?.code))
  const forms = [...(uses?.opened ?? [])].filter((id) =>
    formsOf(db)
      .get(id)
      ?.models.some((model) => models.has(model)),
  )
  if (!forms.length) return []
  return [
    ...(keepsUp.test(designText(page))
      ? []
      : [say`列表不会显示刚保存的单据，请在“窗体格式加载后事件”中使用代码模板“列表随单据更新”`]),
    ...sayOf(
      forms.filter((id) => !tells.test(designText(id))),
      (names) => say`窗体 ${names} 保存后不会通知列表，请在其“保存”按钮中使用代码模板“保存单据”`,
    ),
  ]
}

/** The same of pictures with areas to click: a page without them stays empty there. */
export const lostImageMenus = (db: Db, list: unknown): Sentence[] =>
  [...walkStored(list)].flatMap(({ type, datasource }) =>
    type === 'imgmenu' && datasource && !companyOf(db).imageMenus.has(datasource)
      ? [say`图片菜单[${datasource}]不存在`]
      : [],
  )
