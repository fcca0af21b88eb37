import { createReadStream } from 'node:fs'
import { crc32 } from 'node:zlib'

interface ZipEntry {
  name: string
  path: string
  size: number
  changed: Date
}

const headerSize = 30
const listSize = 46
const endSize = 22
/** Sizes and places have 32 bits. */
const largest = 0xffffffff

/** The size of an archive; nothing when it would be too large for its format. */
export function zipSize(entries: readonly ZipEntry[]): number | undefined {
  const size = entries.reduce(
    (sum, entry) => sum + headerSize + listSize + 2 * Buffer.byteLength(entry.name) + entry.size,
    endSize,
  )
  return size > largest || entries.length > 0xffff ? undefined : size
}

/** Numbers of two bytes, the lesser one first. */
const short = (...numbers: number[]) => Buffer.from(numbers.flatMap((number) => [number, number >>> 8]))
/** Numbers of four bytes. */
const long = (...numbers: number[]) => short(...numbers.flatMap((number) => [number, number >>> 16]))

/** An archive of files as they are: most attachments are compressed already. */
export async function* zip(entries: readonly ZipEntry[]): AsyncGenerator<Buffer> {
  const parts: Buffer[] = []
  let place = 0
  for (const entry of entries) {
    const name = Buffer.from(entry.name)
    const common = await commonHeader(entry, name.length)
    yield Buffer.concat([long(0x04034b50), common, name])
    yield* createReadStream(entry.path) as AsyncIterable<Buffer>
    parts.push(long(0x02014b50), short(20), common, short(0, 0, 0), long(0, place), name)
    place += headerSize + name.length + entry.size
  }
  const list = Buffer.concat(parts)
  const { length } = entries
  yield list
  yield Buffer.concat([long(0x06054b50), short(0, 0, length, length), long(list.length, place), short(0)])
}

/** What a file's own header and the list at the end have in common. */
async function commonHeader({ path, size, changed }: ZipEntry, nameLength: number): Promise<Buffer> {
  let checksum = 0
  for await (const piece of createReadStream(path) as AsyncIterable<Buffer>) checksum = crc32(piece, checksum)
  // Names are UTF-8.
  const kind = short(20, 0x0800, 0, timeOf(changed), dateOf(changed))
  return Buffer.concat([kind, long(checksum, size, size), short(nameLength, 0)])
}

const timeOf = (time: Date) => (time.getHours() << 11) | (time.getMinutes() << 5) | (time.getSeconds() >> 1)
const dateOf = (time: Date) =>
  ((time.getFullYear() - 1980) << 9) | ((time.getMonth() + 1) << 5) | time.getDate()

/** Names for one folder: equal ones get a number, and none leads out of it. */
export function folderNames(names: readonly string[]): string[] {
  const taken = new Set<string>()
  const counts = new Map<string, number>()
  return names.map((name) => {
    const plain = name.replace(/[/\\:*?"<>|\u0000-\u001f]/g, '_').replace(/^\.+/, '_') || '_'
    const dot = plain.lastIndexOf('.')
    const [stem, extension] = dot > 0 ? [plain.slice(0, dot), plain.slice(dot)] : [plain, '']
    let free = plain
    let count = counts.get(plain.toLowerCase()) ?? 1
    while (taken.has(free.toLowerCase())) free = `${stem} (${++count})${extension}`
    counts.set(plain.toLowerCase(), count)
    taken.add(free.toLowerCase())
    return free
  })
}
