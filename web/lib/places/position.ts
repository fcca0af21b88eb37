import { asMarkup } from '@/kit/escape'
import { mobiletype } from '../environment'
import { alertBox, toast } from '../messages'
import { errorText, openPlatform, type Place, type PlatformName } from '../platforms/platform'
import { getAddress } from './address'

/** Hands on where the phone is. Only messaging platforms tell; elsewhere nothing happens. */
export async function getLocation(onPlace: (place: Place) => void): Promise<void> {
  const platform = platformAround()
  if (!platform) return
  const found = await openPlatform(platform)
    .then((opened) => opened.locate())
    .catch((error: unknown) => console.error('getLocation fail: ' + errorText(error)))
  if (!found) return
  if ('address' in found) return onPlace(found)
  const position = `${found.lat},${found.lng}`
  if (window.wxdebug) void alertBox('成功获取经纬度:' + position)
  await getAddress(position, onPlace)
}

/** Hands on a scanned code: a text in WeChat and DingTalk, a record in Feishu. */
export async function getScan(onScan: (result: unknown) => void): Promise<void> {
  const platform = platformAround()
  if (!platform) return
  let result: unknown
  try {
    const opened = await openPlatform(platform)
    result = await opened.scan()
  } catch (error) {
    console.error('getScan fail: ' + errorText(error))
    if (platform === 'dd') toast.warning(asMarkup(errorText(error)))
    return
  }
  onScan(result)
}

function platformAround(): PlatformName | undefined {
  const type = mobiletype()
  return type === 'app' || type === '' ? undefined : type
}
