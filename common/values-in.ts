import { isOn, type ControlDescriptor } from './design'

/** Whether people can choose several values in an input or a column's editor, which its field holds joined by commas. */
export function takesSeveral({ type, options = {} }: Pick<ControlDescriptor, 'type' | 'options'>): boolean {
  const { multiple, multisel } = options
  return (
    type === 'checkboxgroup' || (type === 'select' && isOn(multiple)) || (type === 'refer' && isOn(multisel))
  )
}

/** The values of a field that holds several, joined by commas. The comma in "Acme, Inc." belongs to the name. */
export const valuesIn = (text: string): string[] => text.split(/,(?! )/)

/**
 * The codes that a value holds. A text of the user's own may stand among them; any other text may hold commas itself, and
 * so may one in a field for a single choice. Searches in lists go by the same rule, in SQL.
 */
export function codesIn(text: string, isCode: (text: string) => boolean, isSeveral = true): string[] {
  const values = !isSeveral || isCode(text) ? [text] : valuesIn(text).filter(Boolean)
  return values.some(isCode) ? values : [text]
}

/** One way through a tree, or several, as texts. Other programs write texts of their own. */
export function pathTexts(text: string): string[] | undefined {
  try {
    const stored: unknown = JSON.parse(text)
    if (!Array.isArray(stored)) return undefined
    const paths = (stored.some(Array.isArray) ? stored : [stored]) as unknown[]
    return paths.map((path) => [path].flat().join(' / ')).filter(Boolean)
  } catch {
    return undefined
  }
}
