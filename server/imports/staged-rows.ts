import { createHash, randomUUID } from 'node:crypto'
import { createReadStream } from 'node:fs'
import { mkdir, readdir, rename, rm, stat, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { refuse, type CallContext } from '../core/operation'
import { fromJsonLines, toJsonLines } from '../files/json-lines'
import type { SentRow } from '../records/store'
import { rowCounter } from './limits'

const staleAfter = 24 * 3600_000
const begun = '.begun'
/** The file that stays in an import's folder once its save was asked for. */
const ended = 'ended'

/**
 * Rows that come before their save. No request says how many there are, so none may get lost unnoticed: they wait
 * on the disk, one folder for each import and one file for each request, and outlast a restart.
 */
export function stagedRows({ settings, user, now }: CallContext, model: string, guid: string) {
  const all = join(settings.dataFolder, 'imports', 'staged')
  const name = createHash('sha256').update(JSON.stringify([user.code, model, guid]))
  const folder = join(all, name.digest('hex'))
  const filesIn = (path: string) => readdir(path).catch((): string[] => [])

  async function sweep(): Promise<void> {
    for (const other of await filesIn(all)) {
      const found = await stat(join(all, other)).catch(() => undefined)
      if (found && now.getTime() - found.mtimeMs > staleAfter) await drop(join(all, other))
    }
  }

  return {
    /** The file is there before its rows are read: when they are refused, it stays unfinished. */
    async add(readRows: () => Promise<SentRow[]>): Promise<void> {
      await mkdir(folder, { recursive: true })
      const files = await filesIn(folder)
      if (files.includes(ended)) refuseEnded()
      const place = String(files.length).padStart(6, '0')
      const path = join(folder, `${place} ${randomUUID()}`)
      await writeFile(path + begun, '')
      await writeFile(path + begun, toJsonLines(await readRows()))
      await rename(path + begun, path)
      await sweep()
    },

    /** All rows or a refusal, and only once: a second save would find no rows and take that for all of them. */
    async take(): Promise<SentRow[]> {
      await mkdir(folder, { recursive: true })
      await writeFile(join(folder, ended), '', { flag: 'wx' }).catch((error: NodeJS.ErrnoException) => {
        if (error.code === 'EEXIST') refuseEnded()
        throw error
      })
      const files = (await filesIn(folder)).filter((file) => file !== ended).sort()
      try {
        if (files.some((file) => file.endsWith(begun))) refuse('部分数据没有收到，未导入任何数据，请重新导入')
        const count = rowCounter()
        const rows: SentRow[] = []
        for (const file of files) {
          for await (const row of fromJsonLines<SentRow>(createReadStream(join(folder, file))))
            rows.push(count(row))
        }
        return rows
      } finally {
        for (const file of files) await drop(join(folder, file))
        await sweep()
      }
    },
  }
}

const refuseEnded = () => refuse('这次导入已经结束，请核对数据后重新导入')

const drop = (path: string) => rm(path, { recursive: true, force: true })
