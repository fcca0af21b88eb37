import type { PasswordRule } from '@common/wire/password-rule'
import { postasync } from './server'

export type { PasswordRule }

/** Nothing when the server can't be asked. */
export async function loadPasswordRule(): Promise<PasswordRule | undefined> {
  const reply = await postasync('pwdrule')
  return reply.bsuc === false ? undefined : reply
}

/** How many kinds of characters a password holds: digits, capital letters, small letters and those of the rule. */
export function checkStrong(password: string, { PwdLen, PwdChar = '' }: PasswordRule): number {
  if (isTooShort(password, { PwdLen })) return 0
  const kinds = [...password].map((character) => {
    if (/[0-9]/.test(character)) return 'digit'
    if (/[A-Z]/.test(character)) return 'capital'
    if (/[a-z]/.test(character)) return 'small'
    return PwdChar.includes(character) ? 'special' : ''
  })
  return new Set(kinds.filter(Boolean)).size
}

export const isTooShort = (password: string, { PwdLen }: PasswordRule): boolean =>
  password.length < Number(PwdLen)

export const isTooWeak = (password: string, rule: PasswordRule): boolean =>
  checkStrong(password, rule) < Number(rule.PassCount)
