/** The first thing that runs: everything later reads the page-wide settings made here. */
import { confirmRisk } from '@/lib/messages'
import { keepFor } from '@/lib/kept-for-user'
import { baseUrl, getServerType, ownBaseUrl } from '@/lib/server'
import { cancelLogin } from '@/lib/session'
import { settings, type GlobalInfo } from '@/lib/settings'
import { store } from '@/lib/store'
import { getLang } from '@/lib/translation'

const input = { size: '9pt', minisize: '9pt', bold: '360', color: '#4c4c4c' }
const inputOnPhones = { size: '13pt', minisize: '12pt', bold: '360', color: '#4c4c4c' }
const portalLook = { bgcolor: '#F1F1F1', margin: '0 10px 10px 10px', padding: '0 10px 10px 10px' }

/** What stands here is nobody's choice: there the theme's own look holds. */
export const defaultLook: GlobalInfo = {
  validatecode: false,
  label: {
    color: { normal: '#222', notnull: '#222', readonly: '#222' },
    font: { size: '9pt', bold: '' },
  },
  label_mobile: {
    color: { normal: '#4c4c4c', notnull: '#4c4c4c', readonly: '#4c4c4c' },
    font: { size: '13pt', minisize: '12pt', bold: '360' },
  },
  input: { font: input },
  input_mobile: { font: inputOnPhones },
  formstyle: { bgcolor: '#fff', forecolor: '#F0F2F5', margin: '0', padding: '0' },
  formstyle_mobile: { bgcolor: '#F0F2F5', forecolor: '#F0F2F5', margin: '5px', padding: '0px' },
  portalstyle: { ...portalLook },
  portalstyle_mobile: { ...portalLook },
  dialog: { closeposition: 'right', closeposition_mobile: '' },
}

/** A deployment names only what it wants otherwise. */
export function completed<Look extends object>(defaults: Look, given: Partial<Look> = {}): Look {
  const parts = Object.entries(defaults).map(([name, usual]) => {
    const own = Reflect.get(given, name) as unknown
    if (own === undefined) return [name, usual]
    return [name, own && typeof usual === 'object' ? completed(usual as object, own) : own]
  })
  return { ...given, ...Object.fromEntries(parts) } as Look
}

/**
 * Query parameters of the entry page's own address, by their names in lower case. A form's parameters stand behind the
 * "#" and never choose a server.
 */
function entryParameters(): Map<string, string> {
  const query = new URLSearchParams(location.search)
  return new Map([...query].map(([name, value]) => [name.toLowerCase(), value]))
}

/** The address of a server as the browser will read it; it ends with "/". */
function namedServer(host: string): string | undefined {
  try {
    const { protocol, origin, pathname } = new URL(host)
    return /^https?:$/.test(protocol) ? origin + pathname.replace(/\/*$/, '/') : undefined
  } catch {
    return undefined
  }
}

/** Another server's designs run their scripts in this page, with all that the user may do here. */
async function mayUseServer(address: string): Promise<boolean> {
  const { trustedHosts = [] } = settings()
  if (address === ownBaseUrl()) return true
  if (trustedHosts.length) return trustedHosts.map(namedServer).includes(address)
  if (address === store.get('zolvahost')) return true
  return confirmRisk(
    [
      getLang('此链接要求改用另一台服务器：'),
      address,
      getLang('该服务器将能以您的身份进行操作。只有信任它时，才请确定。'),
    ].join('\n'),
  )
}

/** A link can name another server, so a session never follows from one server to the next. */
async function takeServer(parameters: Map<string, string>): Promise<void> {
  const host = parameters.get('host')
  if (host) {
    const address = namedServer(host)
    if (!address || !(await mayUseServer(address))) {
      console.warn(`服务器地址不被接受: ${host}`)
      // Every tab starts at this page's address, and would ask again.
      return history.replaceState(history.state, '', location.pathname + location.hash)
    }
    const present = store.get('zolvahost') || ownBaseUrl()
    store.set('zolvahost', address)
    if (address !== present) cancelLogin()
  }
  const edition = parameters.get('envtype')
  if (edition) store.set('zolvaenvtype', edition)
}

export async function makePageSettings(): Promise<void> {
  // Older pages and scripts sign users in too.
  if (store.get('username')) keepFor(store.get('username'))
  await takeServer(entryParameters())
  const { geokey = '', mapServicePath, mapSecurityCode = '' } = settings()
  document.title = ''
  window.clientType = 'framework'
  window.wxdebug = false
  // A deployment's settings file may have set these two already.
  window.userCheck ??= () => true
  window.globalinfo = completed(defaultLook, window.globalinfo)
  window.geokey = geokey
  // Settles where the server is; scripts read the edition in use here.
  window.clientType = getServerType()
  window._AMapSecurityConfig = mapServicePath
    ? { serviceHost: baseUrl() + mapServicePath }
    : { securityJsCode: mapSecurityCode }
}
