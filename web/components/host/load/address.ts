import { bMobile, mobiletype } from '@/lib/environment'
import { getUrlCode } from '@/lib/page/address'
import { openingParameters } from '@/lib/page/opening-parameters'
import { bindingAddress, ddconfig, getWxInfo, mobile } from '@/lib/platforms'
import { checkLogin } from '@/lib/session'
import { store } from '@/lib/store'
import type { FormHost, Host } from '../host'
import { LoadStop } from './stop'

/** Learns which form it is and what it is opened with: from its opener, else from the page's address. */
export function takeParameters(host: FormHost): void {
  const { name, query } = host.options
  host.refinputval = host.formpara.inputval ?? ''
  host.formpara.urlquery = name ? {} : { ...query }
  if (name) {
    host.formid = name
    return
  }
  Object.assign(host.formpara, openingParameters(query))
  if (!query.formid) return
  host.urlquery = { ...query }
  host.formid = String(query.formid)
}

/** The address names the platform around the page. */
export function takePlatform({ options: { query } }: Host): void {
  if (query.appid) store.set('mobiletype', 'fs')
}

interface SignOnRules {
  /** A form inside a page that has a session leaves it as it is. */
  keepsSession?: boolean
  /** Whom the company doesn't know yet signs in first, and is known from then on. */
  needsUser?: boolean
}

/** Messaging platforms sign their user on; tells whether one did. */
export async function signOnByPlatform(
  host: Host,
  { keepsSession = Boolean(host.options.name), needsUser = getUrlCode().fw === '1' }: SignOnRules = {},
): Promise<boolean> {
  const { path, query } = host.options
  const environment = mobiletype()
  const knowsUser = environment === 'dd' || (bMobile() && environment !== '' && environment !== 'app')
  if (!query.appid && !knowsUser) return false
  if (keepsSession && (await checkLogin())) return false
  if (query.appid) {
    await getWxInfo('fs', String(query.code ?? ''), String(query.appid))
    return true
  }

  const outcome = await ddconfig(String(query.agentid ?? ''))
  if (outcome === 2) throw new LoadStop()
  if (outcome !== 3 || !needsUser) return true
  if (host.loginfail) await host.loginfail(mobile().openid)
  else host.options.go(bindingAddress(path))
  throw new LoadStop()
}
