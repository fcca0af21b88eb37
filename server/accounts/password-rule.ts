/*
 * Judges a proposed password by one rule object, the same that clients are given, and answers with
 * the message of the first fault found, or undefined.
 */
import { say, type Words } from '../../common/sentence'
import type { PasswordRule } from '../../common/wire/password-rule'

/** What a new password must look like, as clients read it. */
export const passwordRule = {
  PwdLen: 8,
  PassCount: 2,
  PwdChar: '!@#$%^&*-_=+.?',
  PwdNum: 'true',
  PwdLowerCase: 'true',
  PwdCapital: 'true',
} satisfies PasswordRule

export const tooSimilar = say`新密码不能与旧密码相似`

export function newPasswordFault(password: string, old = ''): Words | undefined {
  if (password.length < passwordRule.PwdLen) return say`密码长度不能小于${passwordRule.PwdLen}`
  // An empty old password has to be skipped: every string includes '', so each new one would count
  // as similar.
  if (old && (password.includes(old) || old.includes(password))) return tooSimilar
  const special = [...passwordRule.PwdChar].some((character) => password.includes(character))
  // `onlyletters` has one kind and fails against 2; `green-River-3` has all four.
  const kinds = [/[0-9]/, /[a-z]/, /[A-Z]/].filter((kind) => kind.test(password)).length + Number(special)
  return kinds < passwordRule.PassCount ? say`密码复杂度不满足方案个数` : undefined
}
