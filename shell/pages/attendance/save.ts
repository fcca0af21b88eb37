import { device } from '@shell/device'
import { encode } from '@shell/lib/encoding'
import { accepted, baseurl, inSession, postasync, replyIn, type Reply } from '@shell/lib/server'
import { sessionToken } from '@shell/lib/sign-in'
import { stored } from '@shell/lib/storage'

export interface CheckIn {
  caddr: string
  ccity: string
  cprovince: string
  cmsg: string
  copercode: string
  ilatitude: string
  ilongitude: string
  /** Made up for this check-in. The server stores one of a kind, and its photos under the same. */
  fileguid: string
  idistance: string | number
  cworkcode: string
  ctype: string
  cresult: string
  timeid: string
  clocktype: string
}

export interface Sending {
  checkIn: CheckIn
  /** When the user checked in, by the company's clock: "yyyy/MM/dd hh:mm:ss". */
  time: string
  /** How many of its photos the server has. */
  arrived: number
}

/** Rejects with the reason. The next try goes on after the photos that have arrived, of which `onArrival` hears. */
export async function saveCheckIn(sending: Sending, photos: string[], onArrival: () => void): Promise<void> {
  const { checkIn, time } = sending
  const data = encode(JSON.stringify({ ...checkIn, ddate: time }))
  accepted(await postasync('sysrun_verifycheck', { data }))
  while (sending.arrived < photos.length) {
    accepted(await upload(photos[sending.arrived] ?? '', sending))
    sending.arrived++
    onArrival()
  }
  accepted(await postasync('sysrun_savecheck', { data }))
}

/** Both server editions take files at this address. */
function upload(photo: string, { checkIn, arrived }: Sending): Promise<Reply> {
  const address = `${baseurl()}sysplat/dataget/data.ashx?type=sysrun_savefile&typeid=&vo=`
  const fields = {
    attclass: encode('01'),
    key: encode(checkIn.fileguid),
    usercode: encode(stored('usercode')),
    // The server has to know one that comes twice.
    uploadid: `${checkIn.fileguid} ${arrived + 1}`,
  }
  return inSession(() => {
    const options = { fields, headers: { token: sessionToken() } }
    const upload = device.files.upload(address + encodeURIComponent(encode('bs_location')), photo, options)
    return replyIn(upload.then((body) => ({ body })))
  })
}
