import { createHash, randomUUID } from 'node:crypto'
import { createReadStream, createWriteStream } from 'node:fs'
import { copyFile, link, mkdir, readdir, rename, rm, stat, statfs } from 'node:fs/promises'
import { extname, join } from 'node:path'
import type { Readable } from 'node:stream'
import { pipeline } from 'node:stream/promises'
import { yieldToOthers } from '../core/pace'
import type { CallContext } from '../core/operation'
import { dailyAllowance, megabyte } from '../core/quota'
import { fullDisk, refuse } from '../core/refusal'

/** Uploads grow in `incoming`; only whole files reach `stored`. */
export interface FileStore {
  /** Where received files lie, for those who write them themselves. Refused while the disk is nearly full. */
  openIncoming(): Promise<string>
  /** Writes a stream to a file of its own. A stream that breaks off leaves nothing behind. */
  receive(source: Readable): Promise<string>
  /** Takes one piece of a file. Only the call that completes the file gets the whole, as a received file. */
  join(piece: Piece): Promise<string | undefined>
  /** Makes a received file a stored one, under a new name. */
  keep(received: string, originalName: string): Promise<StoredFile>
  /** A stored file once more, under a name of its own. */
  copy(storedName: string): Promise<StoredFile>
  drop(received: string): Promise<void>
  /** Where a stored file lies; nothing for a name that this store never gives. */
  pathOf(storedName: string): string | undefined
  /** Where a received file lies that stays for a day and is asked for by its name, such as an export. */
  pathOfReceived(name: string): string | undefined
  /** Removes what nobody finished or fetched. */
  sweep(now: Date): Promise<void>
  /** Removes stored files from before this time that the caller doesn't know, as a crash may leave them. */
  dropUnknown(
    unknownOf: (names: readonly string[]) => string[],
    before: Date,
    signal?: AbortSignal,
  ): Promise<void>
}

interface Piece {
  received: string
  /** What the pieces of one file have in common. */
  upload: string
  index: number
  count: number
}

export interface StoredFile {
  id: string
  storedName: string
  size: number
}

const staleAfter = 24 * 3600_000
/** What files leave of the disk to the database. */
export const reserve = 1000 * megabyte
const receivedNamePattern = /^[0-9a-f]{8}(-[0-9a-f]{4}){3}-[0-9a-f]{12}$/
const storedNamePattern = /^[0-9a-f]{8}(-[0-9a-f]{4}){3}-[0-9a-f]{12}(\.[a-z0-9]{1,10})?$/

/** Whatever the files are for: others need the disk too. Large ones come in pieces. */
export const receivedDaily = { most: 50_000, megabytes: 10_000 }
const countReceived = dailyAllowance({
  ...receivedDaily,
  refusal: '您今天上传和导出的文件太多，请明天再继续',
})

/** A store among the server's files for what this person sends. */
export const storeFor = (
  { settings, user, now }: Pick<CallContext, 'settings' | 'user' | 'now'>,
  name: string,
): FileStore =>
  fileStore(join(settings.dataFolder, name), (size) => {
    countReceived(user.code, now, size)
  })

export function fileStore(folder: string, count?: (size: number) => void): FileStore {
  const incoming = join(folder, 'incoming')
  const stored = join(folder, 'stored')

  async function openIncoming(): Promise<string> {
    await mkdir(incoming, { recursive: true })
    const { bavail, bsize } = await statfs(incoming)
    return bavail * bsize < reserve ? refuse(fullDisk) : incoming
  }

  async function receive(source: Readable): Promise<string> {
    const path = join(await openIncoming(), randomUUID())
    try {
      await pipeline(source, createWriteStream(path, { flags: 'wx' }))
      count?.((await stat(path)).size)
      return path
    } catch (error) {
      await drop(path)
      throw error
    }
  }

  async function drop(path: string): Promise<void> {
    await rm(path, { recursive: true, force: true })
  }

  /** Pieces arrive at once; renaming their folder decides which request joins them. */
  async function claim({ received, upload, index, count }: Piece): Promise<string | undefined> {
    const pieces = join(incoming, createHash('sha256').update(`${count} ${upload}`).digest('hex'))
    await mkdir(pieces, { recursive: true })
    try {
      await rename(received, join(pieces, String(index)))
      if ((await readdir(pieces)).length < count) return undefined
      const claimed = join(incoming, randomUUID())
      await rename(pieces, claimed)
      return claimed
    } catch (error) {
      if ((error as NodeJS.ErrnoException).code !== 'ENOENT') throw error
      await drop(received)
      return undefined
    }
  }

  return {
    openIncoming,
    receive,
    drop,

    async join(piece) {
      const claimed = await claim(piece)
      if (!claimed) return undefined
      const whole = join(incoming, randomUUID())
      try {
        for (let index = 0; index < piece.count; index++) {
          const path = join(claimed, String(index))
          await pipeline(createReadStream(path), createWriteStream(whole, { flags: 'a' }))
          await rm(path)
        }
        return whole
      } catch (error) {
        await drop(whole)
        throw error
      } finally {
        await drop(claimed)
      }
    },

    async keep(received, originalName) {
      await mkdir(stored, { recursive: true })
      const id = randomUUID()
      const extension = /\.[a-z0-9]{1,10}$/.exec(originalName.toLowerCase())?.[0] ?? ''
      const storedName = id + extension
      const { size } = await stat(received)
      await rename(received, join(stored, storedName))
      return { id, storedName, size }
    },

    async copy(storedName) {
      const id = randomUUID()
      const name = id + extname(storedName)
      const [source, target] = [join(stored, storedName), join(stored, name)]
      // Stored files never change, so two names may share the bytes. Some disks can't do that.
      await link(source, target).catch(() => copyFile(source, target))
      return { id, storedName: name, size: (await stat(target)).size }
    },

    pathOf(storedName) {
      return storedNamePattern.test(storedName) ? join(stored, storedName) : undefined
    },

    pathOfReceived(name) {
      return receivedNamePattern.test(name) ? join(incoming, name) : undefined
    },

    async sweep(now) {
      for (const name of await readdir(incoming).catch(() => [])) {
        const path = join(incoming, name)
        const found = await stat(path).catch(() => undefined)
        if (found && now.getTime() - found.mtimeMs > staleAfter) await drop(path)
      }
    },

    async dropUnknown(unknownOf, before, signal) {
      const names = (await readdir(stored).catch(() => [])).filter((name) => storedNamePattern.test(name))
      for (let at = 0; at < names.length; at += 500) {
        signal?.throwIfAborted()
        for (const name of unknownOf(names.slice(at, at + 500))) {
          const path = join(stored, name)
          const found = await stat(path).catch(() => undefined)
          // A copy shares the bytes of a file, and with them the time at which these were written.
          if (found && found.ctimeMs < before.getTime()) await drop(path)
        }
        await yieldToOthers()
      }
    },
  }
}
