/*
 * Checks the choice between stored, named and fallback zones, then the file that keeps a zone, in
 * a temporary folder of its own. Neither test calls beginTimeZone, so the process keeps its own
 * TZ.
 */
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, it } from 'vitest'
import { chooseTimeZone, storedTimeZone, storeTimeZone } from './time-zone'

const [shanghai, newYork] = ['Asia/Shanghai', 'America/New_York']

it.each([
  ['begins in the zone of its place', ['', '', 'UTC'], 'UTC', undefined],
  ['begins in the one that TZ names', ['', newYork, 'UTC'], newYork, undefined],
  ['goes on where it was', ['UTC', '', 'Etc/UTC'], 'Etc/UTC', undefined],
  ['keeps its zone on another machine', [shanghai, '', 'UTC'], shanghai, 'TZ=UTC changes it'],
  ['follows TZ', [shanghai, newYork, 'UTC'], newYork, `Until now it was ${shanghai}`],
  ['follows TZ to the zone of its place', [shanghai, 'UTC', 'UTC'], 'UTC', `TZ=${shanghai} goes back`],
  ['hears nothing new from TZ', [shanghai, shanghai, 'UTC'], shanghai, undefined],
])('data %s', (_, [stored = '', named = '', otherwise = ''], zone, note) => {
  // Stored UTC and fallback Etc/UTC have one canonical name, so the fallback's spelling wins
  // without a note.
  const choice = chooseTimeZone({ stored, named, otherwise })
  expect(choice.zone).toBe(zone)
  if (note) expect(choice.note).toContain(note)
  else expect(choice.note).toBeUndefined()
})

it('is kept in the data folder, and a name with a slip stops the start', () => {
  const folder = mkdtempSync(join(tmpdir(), 'zone-'))
  try {
    // A folder without the file gives an empty string, which chooseTimeZone takes for new data.
    expect(storedTimeZone(folder)).toBe('')
    storeTimeZone(folder, shanghai)
    expect(storedTimeZone(folder)).toBe(shanghai)
    // One missing letter makes the name unknown to Intl. Reading it throws, so the slip can't pass
    // for data without a zone.
    writeFileSync(join(folder, 'time-zone.txt'), 'Asia/Shanhai')
    expect(() => storedTimeZone(folder)).toThrow('time-zone.txt must hold the name of a time zone')
  } finally {
    rmSync(folder, { recursive: true })
  }
})
