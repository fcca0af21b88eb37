import { randomBytes } from 'node:crypto'
import { existsSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'

/** The key of the value encoding: made once, then kept in the data folder for its owner alone. */
export const storedEncodingKey = (folder: string): string => storedKey(folder, 'encoding.key')

/** A key of 32 characters with a file of its own. */
export function storedKey(folder: string, name: string): string {
  const file = join(folder, name)
  if (!existsSync(file)) writeFileSync(file, randomBytes(16).toString('hex').toUpperCase(), { mode: 0o600 })
  return readFileSync(file, 'utf8').trim()
}
