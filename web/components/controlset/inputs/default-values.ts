import { userMacros } from '@common/condition/macros'
import type { Choice } from '@/components/designer/panel/rows'

/** What a default value may stand for besides itself; the form puts in the user's own when it applies it. */
const choicesOf = (macros: readonly { code: string; name: string }[]): Choice[] => [
  ...macros.map(({ code, name }): Choice => [code, name]),
  ['', '无'],
]
const dates = userMacros.filter(({ type }) => type === 'date')
const none: Choice = [null, 'null']

export const defaultChoices = [...choicesOf([...userMacros, { code: '@@ip', name: '登录IP地址' }]), none]
export const dateDefaults = [...choicesOf(dates), none]

/** Portal pages know fewer. */
export const portalDefaults = choicesOf(userMacros)
export const portalDateDefaults = choicesOf(dates)
