import { workInProcess } from './mail-process'
import type { ParsedMail } from './parse'

export interface Reading {
  source: Buffer
  /** Where attachments go. */
  folder: string
}

/** Gives nothing for a mail that can't be read. */
export async function readInProcess(reading: Reading, person: string): Promise<ParsedMail | undefined> {
  return (await workInProcess('read', reading, person))?.value
}
