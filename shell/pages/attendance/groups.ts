import type { Shift, StoredCheckGroup } from '@common/wire/phone'
import { device, type Position } from '@shell/device'
import { pagedList } from '@shell/kit/list'
import { calcDistance } from '@shell/lib/distance'
import { encode } from '@shell/lib/encoding'
import { accepted, baseurl, postasync } from '@shell/lib/server'
import { stored } from '@shell/lib/storage'

export interface CheckGroup extends StoredCheckGroup {
  shifts: Shift[]
}

/** What is recorded of a check-in far from the group's place. */
export const outOfRange = '超出打卡范围'

export const isFree = ({ ccktype }: { ccktype?: string }): boolean => ccktype === '02'

/** Without a connection, those that the same user saw last: people also check in where there is none. */
export const checkGroups = () =>
  pagedList<CheckGroup>(async () => {
    const reply = await postasync('sysrun_getckgroup', {
      usercode: encode(stored('usercode')),
    })
    const known = reply.undecided && knownGroups()
    if (known) return { rows: known, isLast: true }
    const { result, result1 } = accepted(reply)
    const shifts = result1 ?? []
    const shiftsOf = (id: string) =>
      shifts.filter(({ bs_checkgrouptime_id }) => String(bs_checkgrouptime_id) === String(id))
    const rows = (result ?? []).map((row) => ({ ...row, shifts: shiftsOf(row.id) }))
    try {
      device.storage.set(place, JSON.stringify({ owner: owner(), rows }))
    } catch (error) {
      // The copy for later has no room.
      console.warn(error)
    }
    return { rows, isLast: true }
  })

const place = 'checkgroups'
const owner = () => `${stored('usercode')} ${baseurl()}`

function knownGroups(): CheckGroup[] | undefined {
  const kept = JSON.parse(device.storage.get(place) || '{}') as { owner?: string; rows?: CheckGroup[] }
  return kept.owner === owner() ? kept.rows : undefined
}

/** From the group's place, in metres with two decimals. */
export const distanceTo = ({ ila, iln }: CheckGroup, { latitude, longitude }: Position): string =>
  calcDistance([latitude, longitude], [Number(ila), Number(iln)])

/** A place without its province, as people write it. Where the phone knows no address, the position stands for it. */
export const addressOf = ({ city, district, street, number, latitude, longitude }: Position): string =>
  [city, district, street, number].join('') || `${latitude.toFixed(5)}, ${longitude.toFixed(5)}`

/** As the page that confirms a check-in is told of it. */
export const placeOf = (position: Position) => ({
  la: String(position.latitude),
  ln: String(position.longitude),
  addr: addressOf(position),
  province: position.province,
  city: position.city,
})
