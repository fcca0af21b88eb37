import type { CheckRow } from '@common/wire/phone'
import { pagedList } from '@shell/kit/list'
import { getDate } from '@shell/lib/dates'
import { encode } from '@shell/lib/encoding'
import { accepted, baseurl, postasync } from '@shell/lib/server'
import { stored } from '@shell/lib/storage'

export interface CheckDay {
  /** "yyyy/MM/dd" */
  date: string
  checks: (CheckRow & { photos: string[] })[]
}

/** The user's check-ins by day. `range` gives the first and the last one as "yyyy/MM/dd". */
export const checkHistory = (range: () => [string, string]) =>
  pagedList<CheckDay>(async () => {
    const [begin, end] = range()
    const reply = await postasync('sysrun_getcheck', {
      begin: encode(begin),
      end: encode(end),
      opercode: encode(stored('usercode')),
      workcode: encode(''),
    })
    const { result, result1 } = accepted(reply)
    return { rows: byDay(result ?? [], result1 ?? []), isLast: true }
  })

/** Each photo is written as the id of its check-in, ":" and a path. */
export function byDay(rows: CheckRow[], photos: string[]): CheckDay[] {
  const files = photos.map((text) => text.split(':')).filter(([, path]) => path !== undefined)
  const photosOf = (id: string) =>
    files
      .filter(([owner]) => owner === String(id))
      .map(([, path]) => `${baseurl()}sysplat/dataget/files/${path}`)
  const checks = rows.map((row) => ({ ...row, photos: photosOf(row.id) }))
  const days = [...new Set(rows.map(({ ddate }) => getDate(ddate)))].sort()
  return days.map((date) => ({ date, checks: checks.filter(({ ddate }) => getDate(ddate) === date) }))
}
