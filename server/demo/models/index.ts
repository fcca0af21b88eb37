import { existsSync, readdirSync } from 'node:fs'
import type { DataModel } from '../../company/model'
import { checkModel, type DemoRow } from '../../company/tables'
import { readDemoFile } from '../files'

interface DemoModel {
  model: DataModel
  /** Rows that are made up can be any number. */
  rows: (count?: number) => DemoRow[]
}

/** The field that names who made a record of the demo company, by model. */
const makerFields: Record<string, string> = { customer: 'csales', order: 'csales', request: 'cperson' }

/** Every folder beside this file is a data model: `model.json`, and its rows in `rows.json` or made by `rows.ts`. */
export const demoModels: DemoModel[] = await Promise.all(
  readdirSync(new URL('.', import.meta.url), { withFileTypes: true })
    .filter((entry) => entry.isDirectory())
    .map(({ name }) => name)
    .sort()
    .map(async (name) => ({
      model: checkModel(readDemoFile<DataModel>(`models/${name}/model.json`)),
      rows: withMakers(await rowSource(name), makerFields[name]),
    })),
)

function withMakers(rows: DemoModel['rows'], field: string | undefined): DemoModel['rows'] {
  if (!field) return rows
  return (count) => rows(count).map((row) => ({ ...row, zolva_maker: row[field] ?? '' }))
}

async function rowSource(name: string): Promise<DemoModel['rows']> {
  const maker = new URL(`${name}/rows.ts`, import.meta.url)
  if (!existsSync(maker)) return () => readDemoFile(`models/${name}/rows.json`)
  const made = (await import(/* @vite-ignore */ maker.href)) as { rows: DemoModel['rows'] }
  return made.rows
}
