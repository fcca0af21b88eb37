/** Gets a page the right to use the calls of the messaging platform around it. */
import { say } from '@common/sentence'
import type { Signature } from '@common/wire/platform'
import { bMobile, browserType, mobiletype } from '../environment'
import { alertBox, toast } from '../messages'
import { callOperation } from '../request/operation'
import { baseUrl } from '../server'
import { store } from '../store'
import { ask } from './ask'
import { feishuCalls, wechatCalls } from './calls'
import { knowCorporation } from './corporation'
import { mobile } from './mobile'
import { errorText, openPlatform, type PlatformName, type PlatformSetup } from './platform'

/** Does so in WeChat on a phone. */
export async function jsconfig(): Promise<void> {
  if (!bMobile() || mobiletype() !== 'wx') return
  const fw = store.get('wxfw')
  if (!(await knowCorporation({ fw }))) return
  const url = pageAddress()
  const answer = await ask(
    callOperation('sysrun_jsconfig', { url, mtype: 'wx', agentid: '', fw: fw === '1' ? '1' : '0' }),
  )
  if (answer.failure !== undefined) return toast.note(answer.failure)
  await configure('wx', {
    signature: signatureOf(answer.result),
    url,
    calls: wechatCalls,
    onReady: () => void (mobile().wxready = true),
    onError: (error) => console.error('wx error:', error),
  })
}

/** Has the server sign the client's address, and the user on with the platform's code for them. */
export async function getWxInfo(
  platform: PlatformName,
  code: string,
  agentid: string,
): Promise<Signature | undefined> {
  const url = clientAddress()
  const answer = await ask(callOperation('sysrun_getwxinfo', { url, mtype: platform, code, agentid }))
  if (answer.failure !== undefined) {
    void alertBox(answer.failure)
    return undefined
  }
  const signature = signatureOf(answer.result)
  if (mobiletype() === 'fs' && browserType() === 'fs') {
    await configure('fs', {
      signature,
      url,
      calls: feishuCalls,
      onError: (error) => toast.warning(say`鉴权失败: ${errorText(error)}`),
    })
  }
  return signature
}

/** DingTalk's sign-in code for its user; nothing after a refusal that the user has read. */
export async function ddready(corpId: string): Promise<string | undefined> {
  try {
    const dingtalk = await openPlatform('dd')
    await dingtalk.ready()
    const code = await dingtalk.authCode(corpId)
    console.info('获取code成功')
    mobile().ddready = true
    return code
  } catch (error) {
    console.error('获取code失败', error)
    toast.warning('获取code失败')
    return undefined
  }
}

export async function configure(platform: PlatformName, setup: PlatformSetup): Promise<void> {
  try {
    const { config } = await openPlatform(platform)
    config(setup)
  } catch (error) {
    setup.onError(error)
  }
}

/** The page's own address as it is signed. */
export function pageAddress(): string {
  return location.href.split('#')[0] ?? ''
}

/** The address that is signed where the platform looks at the whole client. */
export function clientAddress(): string {
  return baseUrl() + (location.href.includes('zolva') ? 'zolva/go.htm' : '')
}

function signatureOf(result: Partial<Signature>): Signature {
  const { agentId = '', corpId = '', timeStamp = '', nonceStr = '', signature = '' } = result
  return { agentId, corpId, timeStamp, nonceStr, signature }
}
