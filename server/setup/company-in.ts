import type { Company, RowSource, StartRow } from '../company/company'
import { readCompany } from '../company/read-company'
import { actions, methods } from './actions'

/** The company that the files of a folder tell. */
export function companyIn(path: string): Company {
  const files = readCompany(path)
  const { folder, models } = files
  const rows = [...models.keys()]
    .map((code) => [code, `rows/${code}.json`] as const)
    .filter(([, file]) => folder.find(file))
    .map(([code, file]): [string, RowSource] => [code, () => folder.read<StartRow[]>(file)])
  return { ...files, actions, methods, flowComponents: new Map(), rows: new Map(rows) }
}
