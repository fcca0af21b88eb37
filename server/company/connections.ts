import { existsSync } from 'node:fs'
import { join } from 'node:path'
import { say } from '../../common/sentence'
import { databaseFile, type Db } from '../core/database'
import { refuse } from '../core/refusal'
import { companyOf, dataFolderOf, type Connection } from './company'

/** The company's own records, which every company can read without a file of its own. Nothing is written into them. */
export const ownConnection: Connection = { code: 'company', name: '本公司业务数据' }

export const allConnections = (db: Db): Connection[] => [...companyOf(db).connections, ownConnection]

export const connectionFile = (dataFolder: string, code: string): string =>
  join(dataFolder, 'connections', `${code}.db`)

/** The database behind a connection that a designer has named. */
export function fileOfConnection(db: Db, code: string): string {
  const codes = allConnections(db).map((connection) => connection.code)
  if (!codes.includes(code)) refuse(say`数据连接[${code.slice(0, 100)}]不存在，可用的编号：${codes}`)
  if (code === ownConnection.code) return databaseFile(dataFolderOf(db))
  const file = connectionFile(dataFolderOf(db), code)
  return existsSync(file) ? file : refuse(say`数据连接[${code}]没有数据库文件 connections/${code}.db`)
}

/** Whether a query reads the company's database, which holds more than its records. */
export const readsOwnDatabase = (db: Db, { file }: { file?: string }): boolean =>
  file === undefined || file === databaseFile(dataFolderOf(db))
