import type { EtlMeta } from '../../common/etl/process'
import { say, type Words } from '../../common/sentence'
import { Refused } from '../core/refusal'
import { findColumn, type Columns } from './columns'
import { offeredColumns, type Source } from './inputs'

/** Why the rows of a table output can't be written. Nothing is written in a trial, so its rows can be seen first. */
export async function targetFault(
  meta: EtlMeta,
  { columns: written }: Columns,
  source: Source,
): Promise<Words[]> {
  try {
    const columns = await offeredColumns(meta, source)
    const missing = written.filter(({ name }) => !findColumn({ columns }, name))
    if (missing.length)
      return [say`表[${meta.tablename ?? ''}]中没有字段：${missing.map(({ name }) => name)}，请修改字段映射`]
  } catch (error) {
    if (!(error instanceof Refused)) throw error
    return [error.reason]
  }
  const isUpdate = meta.addtype === 'normal' || meta.addtype === 'update'
  return isUpdate && !meta.fields?.some(({ bkey }) => bkey === '1')
    ? ['更新数据需要主键，请在字段映射中勾选']
    : []
}
