import { say } from '@common/sentence'
import type { PasswordRule } from '@common/wire/password-rule'
import { accepted, callOperation } from '@/lib/request/operation'
import { getLang } from '@/lib/translation'

export type { PasswordRule }

/** "rule": the rule says which kinds count. "fixed": digits, capitals, small letters and all other characters do. */
export type CharacterKinds = 'rule' | 'fixed'

export interface NewPassword {
  password: string
  confirmation: string
  old: string
  rule: PasswordRule
  kinds: CharacterKinds
}

export async function fetchRule(): Promise<PasswordRule> {
  return accepted(await callOperation('pwdrule'))
}

/** An empty one when it can't be had. */
export function loadRule(): Promise<PasswordRule> {
  return fetchRule().catch(() => ({}))
}

/** What is wrong with the password that somebody just signed in with; empty when it may stay. */
export function usedPasswordFault(password: string, rule: PasswordRule): string {
  const fault = lengthFault(password, rule)
  if (fault) return fault
  const needed = whole(rule.PassCount)
  return level(password, rule, 'rule') < needed ? getLang(say`密码复杂度不满足方案个数${needed}`) : ''
}

/** What is wrong with a new password; empty when it may be saved. */
export function newPasswordFault({ password, confirmation, old, rule, kinds }: NewPassword): string {
  const fault = lengthFault(password, rule)
  if (fault) return fault
  if (kinds === 'fixed' && rule.PwdChar && !holdsAny(password, rule.PwdChar)) return lacksSpecial
  if (password.includes(old) || old.includes(password)) return '新密码不能与旧密码相似'
  if (password !== confirmation) return '密码不一致'
  // Without a rule nothing is complex enough.
  return level(password, rule, kinds) >= whole(rule.PassCount) ? '' : '密码复杂度不满足方案个数'
}

/** Users see this one in a box. */
export const lacksSpecial = '不合法'

export interface RuleItem {
  name: string
  /** The special characters. */
  detail: string
  isMet(password: string): boolean
}

/** The kinds of characters that the rule names, in the order in which users read them. */
export function ruleItems(rule: PasswordRule): RuleItem[] {
  const { PwdChar = '', PwdNum, PwdLowerCase, PwdCapital } = rule
  const plain = (flag: string | undefined, name: string, kind: RegExp) =>
    isSet(flag) ? [{ name, detail: '', isMet: (password: string) => kind.test(password) }] : []
  return [
    ...(PwdChar
      ? [{ name: '特殊字符:', detail: PwdChar, isMet: (password: string) => holdsAny(password, PwdChar) }]
      : []),
    ...plain(PwdNum, '数字', digits),
    ...plain(PwdLowerCase, '小写字母', smallLetters),
    ...plain(PwdCapital, '大写字母', capitals),
  ]
}

const digits = /[0-9]/
const capitals = /[A-Z]/
const smallLetters = /[a-z]/
const others = /[^0-9A-Za-z]/

function lengthFault(password: string, { PwdLen }: PasswordRule): string {
  if (!password) return '密码不能为空'
  const shortest = whole(PwdLen)
  return password.length < shortest ? getLang(say`密码长度不能小于${shortest}`) : ''
}

/** How many kinds of characters a password shows. */
function level(password: string, rule: PasswordRule, kinds: CharacterKinds): number {
  const count = (patterns: RegExp[]) => patterns.filter((kind) => kind.test(password)).length
  if (kinds === 'fixed') return count([digits, capitals, smallLetters, others])
  const letters = [
    ...(isSet(rule.PwdCapital) ? [capitals] : []),
    ...(isSet(rule.PwdLowerCase) ? [smallLetters] : []),
  ]
  return count([digits, ...letters]) + (holdsAny(password, rule.PwdChar ?? '') ? 1 : 0)
}

const isSet = (flag: string | undefined) => String(flag) === 'true'

const holdsAny = (password: string, characters: string) =>
  [...characters].some((one) => password.includes(one))

/** No number compares true with an absent one. */
const whole = (value: string | number | undefined) => Number.parseInt(String(value), 10)
