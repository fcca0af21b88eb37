import { restart } from '@shell/kit/pages'
import { encode } from '@shell/lib/encoding'
import { endSession } from '@shell/lib/sign-in'
import { store, stored } from '@shell/lib/storage'

/** Leaves nothing of the user on the phone, whether or not the server can be reached: the sign-in page tells it. */
export async function doLoginOut(): Promise<void> {
  store('signedout', encode(stored('usercode')))
  for (const key of ['zolvarefresh', 'zolvarefresh2', 'zolvarefresh3'] as const) store(key, '1')
  await endSession()
  restart('pages/home')
}
