import { existsSync, readdirSync } from 'node:fs'
import { readDemoFile } from '../files'
import type { DemoRow } from '../fill-table'

/** Rows that are made up can be any number. */
type RowSource = (count?: number) => DemoRow[]

/** The field that names who made a record of the demo company, by model. */
const makerFields: Record<string, string> = { customer: 'csales', order: 'csales', request: 'cperson' }

/** The rows of each data model, which has a folder beside this file: `rows.json`, or made by `rows.ts`. */
export const demoRows: ReadonlyMap<string, RowSource> = new Map(
  await Promise.all(
    readdirSync(new URL('.', import.meta.url), { withFileTypes: true })
      .filter((entry) => entry.isDirectory())
      .map(({ name }) => name)
      .sort()
      .map(async (name) => [name, withMakers(await rowSource(name), makerFields[name])] as const),
  ),
)

function withMakers(rows: RowSource, field: string | undefined): RowSource {
  if (!field) return rows
  return (count) => rows(count).map((row) => ({ ...row, zolva_maker: row[field] ?? '' }))
}

async function rowSource(name: string): Promise<RowSource> {
  const maker = new URL(`${name}/rows.ts`, import.meta.url)
  if (!existsSync(maker)) return () => readDemoFile(`models/${name}/rows.json`)
  const made = (await import(/* @vite-ignore */ maker.href)) as { rows: RowSource }
  return made.rows
}
