/** Who sends a request, as far as its headers tell. */
import type { FastifyReply, FastifyRequest } from 'fastify'
import type { Cipher } from '../../common/encoding'
import type { CallContext, SessionClaim } from './operation'
import { isOwnAddress } from './own'
import { sessionCookie } from './sessions'
import type { ServerSettings } from './settings'

export type Caller = Pick<CallContext, 'claim' | 'cookie' | 'setCookie'>

/** The header names the session; pages, the phone app and the office plug-in send the cookie alone. */
export function readCaller(
  request: FastifyRequest,
  response: FastifyReply,
  { cipher, settings }: { cipher: Cipher; settings: Pick<ServerSettings, 'pagePort' | 'phoneAppOrigins'> },
  isPage = false,
): Caller {
  const { token } = request.headers
  // Cookies are neither read nor set then: such a request must not sign the browser in or out either.
  if (!token && !isPage && mayBeForged(request, settings.phoneAppOrigins)) {
    return { claim: { info: '' }, cookie: () => '', setCookie: () => undefined }
  }
  // Browsers send the cookies of one host to all its ports, where other servers like this one may be.
  const atPort = (name: string) => `${name}_${settings.pagePort}`
  // A browser that has been open since an earlier version knows them without the port.
  const cookie = (name: string) => request.cookies[atPort(name)] ?? request.cookies[name] ?? ''
  return {
    claim: token ? readToken(String(token), cipher) : { info: cookie(sessionCookie) },
    cookie,
    setCookie(name, value) {
      const secure = request.protocol === 'https'
      const options = { path: '/', httpOnly: true, sameSite: 'strict', secure } as const
      if (value) response.setCookie(atPort(name), value, options)
      else response.clearCookie(atPort(name), options)
    },
  }
}

function readToken(token: string, cipher: Cipher): SessionClaim {
  const [person = '', info = ''] = cipher.decode(token).split('&')
  return { person, info }
}

/** A browser adds its cookies to any address that somebody has written into a picture, a frame or a link. */
function mayBeForged(request: FastifyRequest, phoneAppOrigins: string[]): boolean {
  const { 'sec-fetch-dest': target, 'sec-fetch-mode': mode, accept = '' } = request.headers
  return (
    isOfOtherProgram(request, phoneAppOrigins) ||
    (target !== undefined && target !== 'empty') ||
    // A link that is saved in place of opened.
    mode === 'navigate' ||
    // These headers go to https and localhost only. The PDF viewer fetches whatever its own address names.
    /^(image\/|text\/html|application\/pdf)/i.test(accept) ||
    // A link that is saved has no `Accept` at all, which a script's request always has.
    (!accept && isOfBrowser(request))
  )
}

/** Browsers also send cookies along with what pages of sibling domains and other ports ask for. */
function isOfOtherProgram(request: FastifyRequest, phoneAppOrigins: string[]): boolean {
  const { origin = '', referer = '', 'sec-fetch-site': site, 'accept-language': languages } = request.headers
  if (phoneAppOrigins.includes(origin)) return false
  if (site) return !['same-origin', 'none'].includes(site)
  // Over plain http, the origin comes with whatever a page posts.
  if (origin) return !isOwnPage(origin, request)
  // What it loads tells at most where the page is, and another program's may keep that back. Languages always come along.
  const isOfPage = request.method === 'GET' && isOfBrowser(request) && languages !== undefined
  return isOfPage && !isOwnPage(referer, request)
}

const isOwnPage = (address: string, request: FastifyRequest): boolean =>
  URL.canParse(address) && isOwnAddress(new URL(address), request)

const isOfBrowser = ({ headers }: FastifyRequest): boolean => /^Mozilla\/5/.test(headers['user-agent'] ?? '')
