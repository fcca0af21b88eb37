/**
 * A value with its label; the icon may be absent or undefined.
 */
export interface Choice {
  value: string
  label: string
  icon?: string | undefined
}
