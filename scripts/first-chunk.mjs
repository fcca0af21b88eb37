import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { gzipSync } from 'node:zlib'

/** Kilobytes that every page may load before its own code. */
export const limit = 150

/** The scripts and styles of an entry page with their compressed sizes in kilobytes. */
export function firstChunk(folder, entry) {
  const page = readFileSync(join(folder, entry), 'utf8')
  const tags = [...page.matchAll(/(?:src|href)="(\.\/assets\/[^"]+)"/g)]
  return tags.map(([, file]) => ({ file, size: gzipSync(readFileSync(join(folder, file))).length / 1000 }))
}
