import { say, type Sentence } from './sentence'
import type { PasswordRule } from './wire/password-rule'

/** Stands before the kinds of characters. Chinese readers get the rule in a wording that numbers them. */
export function ruleStart({ PwdLen, PassCount }: PasswordRule): Sentence {
  const [length, kinds] = [Number(PwdLen), Number(PassCount)]
  return length > 0 ? say`至少${length}个字符，包含以下至少${kinds}种：` : say`包含以下至少${kinds}种：`
}
