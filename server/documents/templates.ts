import { readDemoFile } from '../demo/files'

/** Makes documents of records. */
interface Template {
  model: string
  file: string
  tables: { itable: number; cbodytitle: string; cfield: string; icol: number }[]
}

export const templates: ReadonlyMap<string, Template> = new Map(
  Object.entries(readDemoFile<Record<string, Template>>('documents/templates.json')),
)

/** Where built documents lie unless their control names a folder. */
export const builtFolder = 'doc/built'

const extension = '.txt'

export const builtName = (template: string, key: string) => `${template}-${key}${extension}`

/** The record that a file name, in lower case, was made from. */
export function builtRecordOf(name: string): { model: string; key: string } | undefined {
  if (!name.endsWith(extension)) return undefined
  // One template's id may begin with another's.
  const [found] = [...templates]
    .filter(([id]) => name.startsWith(`${id.toLowerCase()}-`))
    .sort(([one], [other]) => other.length - one.length)
  return found && { model: found[1].model, key: name.slice(found[0].length + 1, -extension.length) }
}
