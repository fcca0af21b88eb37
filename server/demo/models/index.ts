import { existsSync, readdirSync } from 'node:fs'
import type { Db, SqlValue } from '../../core/database'
import { readDemoFile } from '../files'
import { checkModel, fillTable, tableSql, type DataModel } from './model'

interface DemoModel {
  model: DataModel
  rows: () => Record<string, SqlValue>[]
}

/** Every folder beside this file is a data model: `model.json`, and its rows in `rows.json` or made by `rows.ts`. */
const demoModels: DemoModel[] = await Promise.all(
  readdirSync(new URL('.', import.meta.url), { withFileTypes: true })
    .filter((entry) => entry.isDirectory())
    .map(({ name }) => name)
    .sort()
    .map(async (name) => ({
      model: checkModel(readDemoFile<DataModel>(`models/${name}/model.json`)),
      rows: await rowSource(name),
    })),
)

async function rowSource(name: string): Promise<DemoModel['rows']> {
  const maker = new URL(`${name}/rows.ts`, import.meta.url)
  if (!existsSync(maker)) return () => readDemoFile(`models/${name}/rows.json`)
  const made = (await import(/* @vite-ignore */ maker.href)) as { rows: DemoModel['rows'] }
  return made.rows
}

/** The tables of all data models as one SQL script. */
export function modelSchema(): string {
  return demoModels.map(({ model }) => tableSql(model)).join('\n')
}

export function fillModels(db: Db): void {
  for (const { model, rows } of demoModels) fillTable(db, model, rows())
}
