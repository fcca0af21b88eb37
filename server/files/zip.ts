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

/** An archive of files as they are: most attachments are compressed already. */
export async function* zip(entries: readonly ZipEntry[]): AsyncGenerator<Buffer> {
  const list: Buffer[] = []
  let place = 0
  for (const entry of entries) {
    const name = Buffer.from(entry.name)
    const common = await commonHeader(entry, name.length)
    yield signed(0x04034b50, common, name)
    yield* createReadStream(entry.path) as AsyncIterable<Buffer>
    const more = Buffer.alloc(14)
    more.writeUInt32LE(place, 10)
    list.push(signed(0x02014b50, Buffer.from([20, 0]), common, more, name))
    place += headerSize + name.length + entry.size
  }
  const end = Buffer.alloc(18)
  end.writeUInt16LE(list.length, 4)
  end.writeUInt16LE(list.length, 6)
  end.writeUInt32LE(
    list.reduce((sum, { length }) => sum + length, 0),
    8,
  )
  end.writeUInt32LE(place, 12)
  yield Buffer.concat(list)
  yield signed(0x06054b50, end)
}

function signed(signature: number, ...parts: Buffer[]): Buffer {
  const head = Buffer.alloc(4)
  head.writeUInt32LE(signature)
  return Buffer.concat([head, ...parts])
}

/** What a file's own header and the list at the end have in common. */
async function commonHeader({ path, size, changed }: ZipEntry, nameLength: number): Promise<Buffer> {
  let checksum = 0
  for await (const piece of createReadStream(path) as AsyncIterable<Buffer>) checksum = crc32(piece, checksum)
  const header = Buffer.alloc(26)
  header.writeUInt16LE(20, 0)
  // Names are UTF-8.
  header.writeUInt16LE(0x0800, 2)
  header.writeUInt16LE(timeOf(changed), 6)
  header.writeUInt16LE(dateOf(changed), 8)
  header.writeUInt32LE(checksum, 10)
  header.writeUInt32LE(size, 14)
  header.writeUInt32LE(size, 18)
  header.writeUInt16LE(nameLength, 22)
  return header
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
