/*
 * Joins what readCompany finds in a folder with the program's actions and methods, and adds the
 * starting rows of each model that has a file for them.
 */
import type { Company, RowSource, StartRow } from '../company/company'
import { readCompany } from '../company/read-company'
import { rowsFile } from '../company/shapes'
import { actions, methods } from './actions'

/** The company that the files of a folder tell. */
export function companyIn(path: string): Company {
  const files = readCompany(path)
  const { folder, models } = files
  const rows = [...models.values()]
    .map((model) => ({ model, file: `rows/${model.code}.json` }))
    .filter(({ file }) => folder.find(file))
    .map(({ model, file }): [string, RowSource] => {
      // Read once, here: later calls of the function give the same content.
      const content = folder.read<StartRow[]>(file, rowsFile(model))
      return [model.code, () => content]
    })
  return { ...files, actions, methods, flowComponents: new Map(), rows: new Map(rows) }
}
