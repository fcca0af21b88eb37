/** What a company asks of passwords. A flag is set by the text "true"; what a server leaves out demands nothing. */
export interface PasswordRule {
  PwdLen?: number | string
  /** How many kinds of characters a password must hold. */
  PassCount?: number | string
  /** The special characters, each standing for itself. */
  PwdChar?: string
  PwdNum?: string
  PwdLowerCase?: string
  PwdCapital?: string
}
