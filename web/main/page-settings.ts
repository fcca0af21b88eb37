/** The first thing that runs: everything later reads the page-wide settings made here. */
import { baseUrl, getServerType } from '@/lib/server'
import { cancelLogin } from '@/lib/session'
import { settings, type GlobalInfo } from '@/lib/settings'
import { store } from '@/lib/store'

const input = { size: '9pt', minisize: '9pt', bold: '360', color: '#4c4c4c' }
const inputOnPhones = { size: '13pt', minisize: '12pt', bold: '360', color: '#4c4c4c' }
const portalLook = { bgcolor: '#F1F1F1', margin: '0 10px 10px 10px', padding: '0 10px 10px 10px' }

const defaultLook: GlobalInfo = {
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

/**
 * Query parameters of the entry page's own address, by their names in lower case. A form's parameters stand behind the
 * "#" and never choose a server.
 */
function entryParameters(): Map<string, string> {
  const query = new URLSearchParams(location.search)
  return new Map([...query].map(([name, value]) => [name.toLowerCase(), value]))
}

/** The server named by the entry page's address, when it may be used; it ends with "/". */
function namedServer(host: string, trustedHosts: readonly string[] = []): string | undefined {
  if (!/^https?:\/\/[^/]/i.test(host)) return undefined
  const address = withSlash(host)
  if (trustedHosts.length && !trustedHosts.map(withSlash).includes(address)) return undefined
  return address
}

const withSlash = (address: string) => address.replace(/\/*$/, '/')

/** A link can name another server, so a session never follows from one server to the next. */
function takeServer(parameters: Map<string, string>): void {
  const host = parameters.get('host')
  if (host) {
    const address = namedServer(host, settings().trustedHosts)
    if (!address) console.warn(`服务器地址不被接受: ${host}`)
    else if (address !== store.get('zolvahost')) {
      store.set('zolvahost', address)
      cancelLogin()
    }
  }
  const edition = parameters.get('envtype')
  if (edition) store.set('zolvaenvtype', edition)
}

export function makePageSettings(): void {
  takeServer(entryParameters())
  const { geokey = '', mapServicePath, mapSecurityCode = '' } = settings()
  document.title = ''
  window.clientType = 'framework'
  window.wxdebug = false
  // A deployment's settings file may have set these two already.
  window.userCheck ??= () => true
  window.globalinfo ??= defaultLook
  window.geokey = geokey
  // Settles where the server is; scripts read the edition in use here.
  window.clientType = getServerType()
  window._AMapSecurityConfig = mapServicePath
    ? { serviceHost: baseUrl() + mapServicePath }
    : { securityJsCode: mapSecurityCode }
}
