/*
 * Compares the version that the server names with the installed one and, once the user agrees,
 * downloads and installs the package. On iOS the user only gets a note, and a device without an
 * installer just restarts.
 */
import { device } from '@shell/device'
import { askUser } from '@shell/kit/ask-user'
import { getLang } from '@shell/lib/language'
import { isIOS } from '@shell/lib/page-helpers'
import { baseurl, getasync, succeeded } from '@shell/lib/server'
import { showLoading, toast } from '@shell/lib/toast'

/** Part by part as numbers, so 1.0.10 comes after 1.0.9; as text where a part is no number. */
export function isNewer(version: string, than: string): boolean {
  const [one, other] = [version.split('.'), than.split('.')]
  for (let place = 0; place < Math.max(one.length, other.length); place++) {
    // A missing part counts as 0, so 1.0 and 1.0.0 are equal and neither is newer.
    const [mine = '0', its = '0'] = [one[place], other[place]]
    const difference = Number(mine) - Number(its)
    if (difference) return difference > 0
    // NaN is falsy and so gets past the line above: for 1.0.b after 1.0.a, "b" > "a" decides.
    if (Number.isNaN(difference) && mine !== its) return mine > its
  }
  return false
}

/** Offers a newer version of the app and has the phone install it. */
export async function checkVer(): Promise<void> {
  const reply = await getasync('sysrun_appver')
  if (!succeeded(reply) || !isNewer(String(reply.result ?? ''), device.phone.appVersion)) return
  if (isIOS()) return toast.note('有新版本，请到AppStore更新')
  const isWanted = await askUser('发现新的应用安装包，点击确定立即更新', { title: '提示' })
  if (isWanted) await update().catch((error: unknown) => console.warn('update', error))
}

async function update(): Promise<void> {
  if (!device.phone.install) return device.phone.restart()
  const hide = showLoading(getLang('更新中……'))
  const { status, path } = await device.files.download(baseurl() + 'app.apk').finally(hide)
  if (status !== 200) return
  await device.phone.install(path)
  device.phone.restart()
}
