import type { Company } from '../company/company'

/** Where built documents lie unless their control names a folder. */
export const builtFolder = 'doc/built'

const extension = '.txt'

export const builtName = (template: string, key: string) => `${template}-${key}${extension}`

/** The record that a file name, in lower case, was made from. */
export function builtRecordOf(
  { documentTemplates }: Company,
  name: string,
): { model: string; key: string } | undefined {
  if (!name.endsWith(extension)) return undefined
  // One template's id may begin with another's.
  const [found] = [...documentTemplates]
    .filter(([id]) => name.startsWith(`${id.toLowerCase()}-`))
    .sort(([one], [other]) => other.length - one.length)
  return found && { model: found[1].model, key: name.slice(found[0].length + 1, -extension.length) }
}
