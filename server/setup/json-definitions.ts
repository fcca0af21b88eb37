import type { Access } from '../company/access'
import type { CompanyFolder } from '../company/folder'

interface DefinitionFile {
  title: string
  rights?: Access
  params?: Record<string, string | number>
  /** The lines of one query. */
  sql: string[]
}

/** A stored query as its file tells it, with its long texts in one piece. */
export function definitionOf(folder: CompanyFolder, code: string) {
  const { title, rights, params = {}, sql } = folder.read<DefinitionFile>(`datasources/${code}.json`)
  return { title, rights, params: JSON.stringify(params), sql: sql.join('\n') }
}
