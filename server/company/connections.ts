import { join } from 'node:path'
import type { Db } from '../core/database'
import { refuse } from '../core/refusal'
import { companyOf, dataFolderOf } from './company'

export const connectionFile = (dataFolder: string, code: string): string =>
  join(dataFolder, 'connections', `${code}.db`)

/** The database behind a connection that a designer has named. */
export function fileOfConnection(db: Db, code: string): string {
  const codes = companyOf(db).connections.map((connection) => connection.code)
  if (!codes.includes(code))
    refuse(`数据连接[${code.slice(0, 100)}]不存在，可用的编号：${codes.join('、') || '无'}`)
  return connectionFile(dataFolderOf(db), code)
}
