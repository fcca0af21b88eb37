/** Who sends a request, as far as its headers tell. */
import type { FastifyReply, FastifyRequest } from 'fastify'
import type { Cipher } from '../../common/encoding'
import { inAppHeader } from '../../common/in-app'
import { requestHeader } from '../../common/request-names'
import type { CallContext, Declaration, Fields, SessionClaim } from './operation'
import { isOwnAddress } from './own-requests'
import { sessionCookie } from './sessions'
import type { ServerSettings } from './settings'

export type Caller = Pick<CallContext, 'claim' | 'cookie' | 'setCookie'>

const stranger: Caller = { claim: { info: '' }, cookie: () => '', setCookie: () => undefined }

/** The header names the session; pages, designers' own requests and the office plug-in send the cookie alone. */
export function readCaller(
  request: FastifyRequest,
  response: FastifyReply,
  { cipher, settings }: { cipher: Cipher; settings: Pick<ServerSettings, 'pagePort' | 'phoneAppOrigins'> },
  { page, changes, changesUnnamed }: Pick<Declaration<Fields>, 'page' | 'changes' | 'changesUnnamed'>,
): Caller {
  const { token } = request.headers
  // Browsers send the cookies of one host to all its ports, where other servers like this one may be.
  const atPort = (name: string) => `${name}_${settings.pagePort}`
  // A browser that has been open since an earlier version knows them without the port.
  const cookie = (name: string) => request.cookies[atPort(name)] ?? request.cookies[name] ?? ''
  const claim = token ? readToken(String(token), cipher) : { info: cookie(sessionCookie) }
  if (!page && !isOfClient(request)) {
    // Anybody can write an address into a picture or a link, and a browser adds its cookies: nothing comes of it.
    if (request.method !== 'POST') return changes || changesUnnamed ? stranger : { ...stranger, claim }
    if (isOfOtherProgram(request, settings.phoneAppOrigins)) return stranger
  }
  return {
    claim,
    cookie,
    setCookie(name, value, days) {
      const secure = request.protocol === 'https'
      const options = { path: '/', httpOnly: true, sameSite: 'strict', secure } as const
      const lasting = days ? { maxAge: days * 86_400 } : {}
      if (value) response.setCookie(atPort(name), value, { ...options, ...lasting })
      else response.clearCookie(atPort(name), options)
    },
  }
}

function readToken(token: string, cipher: Cipher): SessionClaim {
  const [person = '', info = ''] = cipher.decode(token).split('&')
  return { person, info }
}

/** Other programs' pages can't send headers of ours: browsers ask this server for its leave first, which it never gives. */
const isOfClient = ({ headers }: FastifyRequest): boolean =>
  ['token', requestHeader, inAppHeader].some((name) => headers[name])

/** Browsers also send cookies along with what pages of sibling domains and other ports post. */
function isOfOtherProgram(request: FastifyRequest, phoneAppOrigins: string[]): boolean {
  const { origin, 'sec-fetch-site': site } = request.headers
  if (!origin || phoneAppOrigins.includes(origin)) return false
  // Over plain http, the origin alone tells.
  if (site) return site !== 'same-origin'
  return !URL.canParse(origin) || !isOwnAddress(new URL(origin), request)
}
