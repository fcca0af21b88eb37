import { device } from '@shell/device'
import { encode } from '@shell/lib/encoding'
import { accepted, baseurl, postasync, replyIn, type Reply } from '@shell/lib/server'
import { sessionToken, signInAgain } from '@shell/lib/sign-in'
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

/** Rejects with the reason. `uploaded` remembers what arrived, for the next try. */
export async function saveCheckIn(checkIn: CheckIn, photos: string[], uploaded: Set<string>): Promise<void> {
  const data = encode(JSON.stringify(checkIn))
  // The session may have ended while photos were taken.
  await signInAgain()
  accepted(await postasync('sysrun_verifycheck', { data }))
  for (const photo of photos) {
    if (uploaded.has(photo)) continue
    accepted(await upload(photo, checkIn.fileguid))
    uploaded.add(photo)
  }
  accepted(await postasync('sysrun_savecheck', { data }))
}

/** Both server editions take files at this address. */
function upload(photo: string, key: string): Promise<Reply> {
  const address = `${baseurl()}sysplat/dataget/data.ashx?type=sysrun_savefile&typeid=&vo=`
  const fields = { attclass: encode('01'), key: encode(key), usercode: encode(stored('usercode')) }
  const options = { fields, headers: { token: sessionToken() } }
  const upload = device.files.upload(address + encodeURIComponent(encode('bs_location')), photo, options)
  return replyIn(upload.then((body) => ({ body })))
}
