import { getLang } from '@shell/lib/language'
import type { PasswordRule } from '@shell/lib/password-rule'

/** What the user reads of the password rule. */
export function ruleLines({ PwdChar, PwdNum, PwdLowerCase, PwdCapital, PassCount }: PasswordRule): string[] {
  const isSet = (flag?: string) => String(flag).toLowerCase() === 'true'
  const kinds = [
    PwdChar && `${getLang('包含字符:')}${PwdChar}`,
    isSet(PwdNum) && getLang('包含数字'),
    isSet(PwdLowerCase) && getLang('包含小写字母'),
    isSet(PwdCapital) && getLang('包含大写字母'),
  ].filter(Boolean)
  return [
    getLang('密码要包含'),
    ...kinds.map((kind, place) => `${place + 1}\u00a0${kind}\u00a0`),
    spaced(getLang('中的至少') + (PassCount ?? '') + getLang('种。')),
  ]
}

/** Latin words need blanks beside a number, where Chinese runs on. */
export const spaced = (text: string): string => text.replace(/(?<=[a-z])(?=\d)|(?<=\d)(?=[a-z])/gi, ' ')
