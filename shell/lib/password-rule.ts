import { postasync } from './server'

/** What a password must look like. Fields that a server leaves out demand nothing. */
export interface PasswordRule {
  PwdLen?: number | string
  /** How many kinds of characters have to be in it. */
  PassCount?: number | string
  PwdChar?: string
  PwdNum?: string
  PwdLowerCase?: string
  PwdCapital?: string
}

/** Nothing when the server can't be asked. */
export async function loadPasswordRule(): Promise<PasswordRule | undefined> {
  const reply = await postasync('pwdrule')
  return reply.bsuc === false ? undefined : (reply as PasswordRule)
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
