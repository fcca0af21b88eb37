import { randomBytes } from 'node:crypto'
import { existsSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'

/** The key of the value encoding: made once, then kept in the data folder for its owner alone. */
export function storedEncodingKey(folder: string): string {
  const file = join(folder, 'encoding.key')
  if (!existsSync(file)) writeFileSync(file, randomBytes(16).toString('hex').toUpperCase(), { mode: 0o600 })
  return readFileSync(file, 'utf8').trim()
}
