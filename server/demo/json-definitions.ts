import { readdirSync } from 'node:fs'
import type { Access } from '../company/access'
import { readDemoFile } from './files'

interface DefinitionFile {
  title: string
  rights?: Access
  params?: Record<string, string | number>
  /** The lines of one query. */
  sql: string[]
}

/** A stored query as its file tells it, with its long texts in one piece. */
export function definitionOf(code: string) {
  const { title, rights, params = {}, sql } = readDemoFile<DefinitionFile>(`datasources/${code}.json`)
  return { title, rights, params: JSON.stringify(params), sql: sql.join('\n') }
}

export const definitionCodes = readdirSync(new URL('datasources', import.meta.url)).map((file) =>
  file.replace(/\.json$/, ''),
)
