import { statfs } from 'node:fs/promises'
import { say, type Words } from '../../common/sentence'
import type { Db, Sql } from './database'
import { dayOf } from './dates'
import { fullDisk, refuse } from './refusal'

export const megabyte = 1024 * 1024

/** How much one person may keep: in a place whose entries are all read together, or in all places. */
export interface Quota {
  /** The entries, as the refusal names them. */
  title: Words
  /** The column that holds an entry's content. */
  column: string
  most: number
  megabytes: number
  advice: Words
}

/** Refuses content for which there is no room beside the `others`: a table with its condition. */
export function checkQuota(db: Db, quota: Quota, content: string, others: Sql): void {
  const { title, column, most, megabytes, advice } = quota
  const { count = 0, size = 0 } =
    db.one<{ count: number; size: number }>(
      `select count(*) as count, total(octet_length(${column})) as size from ${others.text}`,
      ...others.values,
    ) ?? {}
  if (count >= most) refuse(say`${title}最多 ${most} 条，${advice}`)
  if (size + Buffer.byteLength(content) > megabytes * megabyte)
    refuse(say`${title}合计不能超过 ${megabytes} MB，${advice}`)
}

interface Allowance {
  most: number
  megabytes: number
  refusal: Words
}

/** Counts what a person adds, in bytes, and refuses what is too much for a day. */
type CountAdded = (person: string, now: Date, size: number, entries?: number) => void

/**
 * For what stays for good, so that no total would suit those who have been here for ten years. It is counted in memory:
 * the check costs the same however much there is, and a restart begins anew.
 */
export function dailyAllowance({ most, megabytes, refusal }: Allowance): CountAdded {
  const added = new Map<string, { entries: number; size: number }>()
  let day = ''
  return (person, now, size, entries = 1) => {
    if (day !== dayOf(now)) added.clear()
    day = dayOf(now)
    const before = added.get(person) ?? { entries: 0, size: 0 }
    const after = { entries: before.entries + entries, size: before.size + size }
    if (after.entries > most || after.size > megabytes * megabyte) refuse(refusal)
    added.set(person, after)
  }
}

/** Whatever people save, as it is sent: ten imports of the largest size. */
export const storedDaily = { most: Infinity, megabytes: 1280 }
export const countStored = dailyAllowance({
  ...storedDaily,
  refusal: '您今天保存的内容太多，请明天再继续',
})

/** What entries leave of the disk, so that people can still sign in, read and delete. */
export const reserve = 200 * megabyte
/** In characters. Who deletes something or marks it as read sends less. */
const smallEntry = 1000

/** With its indexes and the notes of what was changed, an entry takes several times its size. */
export async function refuseOnFullDisk(folder: string, size: number): Promise<void> {
  if (size <= smallEntry) return
  const { bavail, bsize } = await statfs(folder)
  if (bavail * bsize < reserve + 10 * size) refuse(fullDisk)
}

/** Comments, tags, marks, visits, check-ins, reminders and messages to others, all together. */
export const writtenDaily = { most: 10_000, megabytes: 100 }
export const countWritten = dailyAllowance({
  ...writtenDaily,
  refusal: say`您今天发表、标记和发送的内容太多，请明天再继续，图片和长文请作为附件上传`,
})
