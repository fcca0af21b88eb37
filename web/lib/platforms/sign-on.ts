import { asMarkup } from '@/kit/escape'
import { mobiletype } from '../environment'
import { toast } from '../messages'
import { callOperation } from '../request/operation'
import { keepSession } from '../session'
import { settings } from '../settings'
import { store } from '../store'
import { holdsEntries } from '../unsaved'
import { ask } from './ask'
import { dingtalkCalls } from './calls'
import { knowCorporation } from './corporation'
import { mobile } from './mobile'
import { errorText } from './platform'
import { clientAddress, configure, ddready, getWxInfo, pageAddress } from './setup'

/**
 * 1: the page can go on. 2: the browser is leaving for WeChat's authorization page. 3: the WeChat user has to be
 * bound to a user of the company first. Nothing: it failed, and the user has read why.
 */
export type SignOnResult = 1 | 2 | 3 | undefined

/** Signs the user on with what the messaging platform around the page knows of them. */
export async function ddconfig(agentid = ''): Promise<SignOnResult> {
  const officialAccount = pageParameters().has('fw')
  if (officialAccount) {
    mobile().wxfw = '1'
    store.set('wxfw', 1)
  }
  if (!(await knowCorporation())) return undefined
  const environment = mobiletype()
  if (environment === 'dd') return signOnInDingTalk(agentid)
  if (environment === 'wx') return signOnInWeChat(officialAccount)
  return 1
}

async function signOnInDingTalk(agentid: string): Promise<SignOnResult> {
  const code = await ddready(mobile().ddcorpid)
  const signature = code === undefined ? undefined : await getWxInfo('dd', code, agentid)
  if (!signature) return undefined
  await configure('dd', {
    signature,
    url: clientAddress(),
    calls: dingtalkCalls,
    onReady: () => void (mobile().ddready = true),
    onError(error) {
      console.error('dd error:', error)
      toast.note('dd error: ' + asMarkup(errorText(error)))
    },
  })
  return 1
}

/** WeChat's code with which this page has signed on. The store has that of the browser's last one. */
let usedCode = ''
/** One whose user the company doesn't know: it would tell nothing a second time. */
let strangersCode: string | null = ''

async function signOnInWeChat(officialAccount: boolean): Promise<SignOnResult> {
  const user = await ask(callOperation('sysrun_logininfo'))
  const signedIn = Boolean(user.result?.opercode)
  const code = signedIn ? '' : pageParameters().get('code')
  if (!signedIn) {
    if (officialAccount && !mobile().appid) {
      toast.failure('微信公众号AppID未设定')
      return undefined
    }
    // Strangers go on to other forms in the same page.
    if (code && code === strangersCode) return 3
    // A code counts once and stays in the address, by which people open the page again another day.
    if (!code || (code !== usedCode && code === store.get('wxcode'))) return askForCode(officialAccount)
    usedCode = code
    store.set('wxcode', code)
  }
  const isNewCode = Boolean(store.get('wxasked'))
  store.set('wxasked', '')
  strangersCode = ''
  const answer = await ask(
    callOperation('sysrun_getwxinfo', {
      url: pageAddress(),
      mtype: 'wx',
      code,
      agentid: '',
      fw: officialAccount ? '1' : '0',
    }),
  )
  if (answer.failure !== undefined) {
    // It has counted before: for this page, or for whoever has passed its address on.
    if (code && answer.isRefusal && !isNewCode && !holdsEntries(window)) return askForCode(officialAccount)
    toast.failure(answer.failure)
  } else if (String(answer.result.tologin) === '1') {
    mobile().openid = answer.result.openid ?? ''
    strangersCode = code
    return 3
  } else if (answer.result.opercode && answer.result.info) {
    keepSession(answer.result.opercode, answer.result.info)
  }
  return 1
}

/** Where a WeChat user who is not bound signs in. That binds them, and they come back to this path. */
export const bindingAddress = (path: string): string =>
  `/wxlogin?openid=${mobile().openid}&url=${encodeURIComponent(path)}`

/** Leaves for WeChat's page, which sends the browser back with a new code. When that is refused too, no other helps. */
function askForCode(officialAccount: boolean): SignOnResult {
  store.set('wxasked', 1)
  location.assign(authorizationAddress(officialAccount ? mobile().appid : mobile().wxcorpid))
  return 2
}

function authorizationAddress(appid: string): string {
  const page = settings().wxAuthorizeUrl || 'https://open.weixin.qq.com/connect/oauth2/authorize'
  const from = new URL(location.href)
  for (const name of ['code', 'state']) if (from.searchParams.has(name)) from.searchParams.delete(name)
  return `${page}?appid=${appid}&redirect_uri=${encodeURIComponent(from.href)}&response_type=code&scope=snsapi_base&state=STATE#wechat_redirect`
}

/** WeChat puts its code in front of the fragment, while the client's own parameters stand inside it. */
function pageParameters(): URLSearchParams {
  const inFragment = location.hash.split('?')[1] ?? ''
  return new URLSearchParams(`${location.search}&${inFragment}`)
}
