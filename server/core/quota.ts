import type { Db, Sql } from './database'
import { refuse } from './refusal'

export const megabyte = 1024 * 1024

/** How much one person may pile up in a place whose entries are all read together. */
export interface Quota {
  /** The entries, as the refusal names them. */
  title: string
  /** The column that holds an entry's content. */
  column: string
  most: number
  megabytes: number
  advice: string
}

/** Refuses content for which there is no room beside the `others`: a table with its condition. */
export function checkQuota(db: Db, quota: Quota, content: string, others: Sql): void {
  const { title, column, most, megabytes, advice } = quota
  const { count = 0, size = 0 } =
    db.one<{ count: number; size: number }>(
      `select count(*) as count, total(octet_length(${column})) as size from ${others.text}`,
      ...others.values,
    ) ?? {}
  if (count >= most) refuse(`${title}最多 ${most} 条`)
  if (size + Buffer.byteLength(content) > megabytes * megabyte)
    refuse(`${title}合计不能超过 ${megabytes} MB，${advice}`)
}
