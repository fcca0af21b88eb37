import { ruleStart } from '@common/password-words'
import { say } from '@common/sentence'
import { getLang, language } from '@shell/lib/language'
import type { PasswordRule } from '@shell/lib/password-rule'

/** What the user reads of the password rule. */
export function ruleLines(rule: PasswordRule): string[] {
  const { PwdChar, PwdNum, PwdLowerCase, PwdCapital, PassCount } = rule
  const isSet = (flag?: string) => String(flag).toLowerCase() === 'true'
  const kinds = [
    PwdChar && getLang(say`包含字符:${PwdChar}`),
    isSet(PwdNum) && getLang('包含数字'),
    isSet(PwdLowerCase) && getLang('包含小写字母'),
    isSet(PwdCapital) && getLang('包含大写字母'),
  ].filter(Boolean)
  if (language.value !== 'zh') return [`${getLang(ruleStart(rule))} ${kinds.join(', ')}`]
  return [
    '密码要包含',
    ...kinds.map((kind, place) => `${place + 1}\u00a0${kind}\u00a0`),
    `中的至少${PassCount ?? ''}种。`,
  ]
}
