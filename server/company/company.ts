import { refuse } from '../core/operation'
import { demoModels } from '../demo/models'
import type { DataModel } from './model'
import { tableSql } from './tables'

export const models: ReadonlyMap<string, DataModel> = new Map(
  demoModels.map(({ model }) => [model.code, model]),
)

export function findModel(code: string): DataModel {
  return models.get(code) ?? refuse(`数据模型[${code.slice(0, 100)}]不存在`)
}

/** The tables of all data models as one SQL script. */
export function modelSchema(): string {
  return [...models.values()].map(tableSql).join('\n')
}
