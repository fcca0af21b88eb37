import { alertBox } from '@/lib/messages'
import {
  addDdConfig,
  clientAddress,
  configure,
  ddready,
  errorText,
  getWxInfo,
  knowCorporation,
  mobile,
} from '@/lib/platforms'

/** What the pages behind this one may call in DingTalk. */
const calls = `runtime.info biz.user.get biz.contact.choose biz.chat.pickConversation biz.ding.create
  biz.telephone.call device.geolocation.get biz.util.uploadImageFromCamera biz.util.uploadImage
  biz.ding.post`.split(/\s+/)

/** Signs a DingTalk user on and readies DingTalk's calls; false when it failed, which the user has read. */
export async function signOnInDingTalk(agentid: string): Promise<boolean> {
  if (!mobile().ddcorpid && !(await knowCorporation())) return false
  const code = await ddready(mobile().ddcorpid)
  const signature = code === undefined ? undefined : await getWxInfo('dd', code, agentid)
  if (!signature) return false
  addDdConfig(signature)
  await configure('dd', {
    signature,
    url: clientAddress(),
    calls,
    onError: (error) => void alertBox('dd error: ' + errorText(error)),
  })
  return true
}
