import { watch } from 'vue'
import { restart } from '@shell/kit/pages'
import { isConnected } from '@shell/lib/connection'
import { encode } from '@shell/lib/encoding'
import { getLang } from '@shell/lib/language'
import { postasync } from '@shell/lib/server'
import { endSession } from '@shell/lib/sign-in'
import { store, stored } from '@shell/lib/storage'
import { showLoading } from '@shell/lib/toast'

/** Leaves nothing of the user on the phone, whether or not the server hears of it. */
export async function doLoginOut(): Promise<void> {
  const hide = showLoading(getLang('正在退出'))
  const usercode = encode(stored('usercode'))
  const tellServer = () => postasync('sysrun_clearlogin', { usercode })
  if ((await tellServer()).data instanceof Error) {
    // Until the server hears of it, the session lives on and its notices come to this phone.
    watch(isConnected, () => stored('usercode') || void tellServer(), { once: true })
  }
  for (const key of ['zolvarefresh', 'zolvarefresh2', 'zolvarefresh3'] as const) store(key, '1')
  await endSession()
  hide()
  restart('pages/home')
}
