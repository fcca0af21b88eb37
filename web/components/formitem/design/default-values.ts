import { userMacros } from '@common/condition/macros'
import { select, type Choice, type Editor, type PanelRow } from '@/components/designer/panel/rows'

export const defaultValue = (editor: Editor): PanelRow => ({
  label: '默认值',
  path: 'options.defaultValue',
  editor,
})

/** What a default value may stand for besides itself; the form puts in the user's own when it applies it. */
const choicesOf = (macros: readonly { code: string; name: string }[]): Choice[] => [
  ...macros.map(({ code, name }): Choice => [code, name]),
  ['', '无'],
]
const dates = userMacros.filter(({ type }) => type === 'date')
const none: Choice = [null, 'null']

export const anyDefault = defaultValue(
  select([...choicesOf([...userMacros, { code: '@@ip', name: '登录IP地址' }]), none], {
    free: true,
    clearable: true,
  }),
)
export const dateDefault = defaultValue(select([...choicesOf(dates), none], { free: true }))

/** Portal pages and big screens know fewer. */
export const pageDefault = defaultValue(select(choicesOf(userMacros), { free: true }))
export const pageDateDefault = defaultValue(select(choicesOf(dates), { free: true }))
