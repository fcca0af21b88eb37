import { existsSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { StartFailure } from './start-failure'

interface Wishes {
  /** Of the data; none before the first start. */
  stored: string
  /** What the setting TZ names, or nothing. */
  named: string
  /** What new data would get without a word: the company's own, or the machine's. */
  otherwise: string
}

interface Choice {
  zone: string
  /** What the start says when data and place don't agree. */
  note?: string
}

/**
 * Most times are stored as the company's clock showed them, so data that moves to another machine keeps its zone until
 * somebody names another one.
 */
export function chooseTimeZone({ stored, named, otherwise }: Wishes): Choice {
  const wanted = named || otherwise
  if (!stored || canonical(stored) === canonical(wanted)) return { zone: wanted }
  if (named)
    return {
      zone: named,
      note: `Until now it was ${stored}: times stored before, such as those of approvals, still show the clock there. TZ=${stored} goes back to it`,
    }
  return {
    zone: stored,
    note: `The data was written in this zone, so it stays, though new data would be in ${wanted} here. TZ=${wanted} changes it for what is written from then on`,
  }
}

/** Some zones have several names. An unknown one gives nothing. */
export function canonical(zone: string): string | undefined {
  try {
    return new Intl.DateTimeFormat('en', { timeZone: zone }).resolvedOptions().timeZone
  } catch {
    return undefined
  }
}

const machineZone = (): string => Intl.DateTimeFormat().resolvedOptions().timeZone

/** Before the first date of a start: databases and child processes take the zone over. */
export function beginTimeZone(folder: string, named: string, ofCompany?: string): Choice {
  const machine = machineZone()
  const choice = chooseTimeZone({ stored: storedTimeZone(folder), named, otherwise: ofCompany ?? machine })
  // The machine knows its own zone best without a name.
  if (canonical(choice.zone) !== machine) process.env.TZ = choice.zone
  return choice
}

const fileIn = (folder: string) => join(folder, 'time-zone.txt')

export function storedTimeZone(folder: string): string {
  const file = fileIn(folder)
  const zone = existsSync(file) ? readFileSync(file, 'utf8').trim() : ''
  if (zone && !canonical(zone))
    throw new StartFailure(`${file} must hold the name of a time zone, such as Asia/Shanghai, not "${zone}"`)
  return zone
}

export function storeTimeZone(folder: string, zone: string): void {
  writeFileSync(fileIn(folder), `${zone}\n`)
}
