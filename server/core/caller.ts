/** Who sends a request, as far as its headers tell. */
import type { FastifyReply, FastifyRequest } from 'fastify'
import type { Cipher } from '../../common/encoding'
import type { CallContext, SessionClaim } from './operation'
import { sessionCookie } from './sessions'
import type { ServerSettings } from './settings'

export type Caller = Pick<CallContext, 'claim' | 'cookie' | 'setCookie'>

/** The header names the session; pages, the phone app and the office plug-in send the cookie alone. */
export function readCaller(
  request: FastifyRequest,
  response: FastifyReply,
  { cipher, settings }: { cipher: Cipher; settings: Pick<ServerSettings, 'pagePort'> },
  isPage = false,
): Caller {
  const { token } = request.headers
  // Cookies are neither read nor set then: such a request must not sign the browser in or out either.
  if (!token && !isPage && mayBeForged(request)) {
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
function mayBeForged({ headers }: FastifyRequest): boolean {
  const { 'sec-fetch-site': site, 'sec-fetch-dest': target, 'sec-fetch-mode': mode, accept = '' } = headers
  return (
    // Another program's pages on this host.
    site === 'same-site' ||
    (target !== undefined && target !== 'empty') ||
    // A link that is saved in place of opened.
    mode === 'navigate' ||
    // The headers above go to https and localhost only. The PDF viewer fetches whatever its own address names.
    /^(image\/|text\/html|application\/pdf)/i.test(accept) ||
    // A link that is saved has no `Accept` at all, which a script's request always has.
    (!accept && /^Mozilla\/5/.test(headers['user-agent'] ?? ''))
  )
}
