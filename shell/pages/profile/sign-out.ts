import { watch } from 'vue'
import { restart } from '@shell/kit/pages'
import { isConnected } from '@shell/lib/connection'
import { encode } from '@shell/lib/encoding'
import { getLang } from '@shell/lib/language'
import { postasync } from '@shell/lib/server'
import { forget, store, stored } from '@shell/lib/storage'
import { clearTable } from '@shell/lib/store'
import { showLoading } from '@shell/lib/toast'

/** Leaves nothing of the user on the phone, whether or not the server hears of it. */
export async function doLoginOut(): Promise<void> {
  const hide = showLoading(getLang('正在退出'))
  const usercode = encode(stored('usercode'))
  const endSession = () => postasync('sysrun_clearlogin', { usercode })
  if ((await endSession()).data instanceof Error) {
    // Until the server hears of it, the session lives on and its notices come to this phone.
    watch(isConnected, () => stored('usercode') || void endSession(), { once: true })
  }
  forget('usercode', 'password', 'remember')
  for (const key of ['zolvarefresh', 'zolvarefresh2', 'zolvarefresh3'] as const) store(key, '1')
  await clearTable('userInfo')
  hide()
  restart('pages/home')
}
