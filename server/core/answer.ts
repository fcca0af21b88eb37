import type { FastifyReply, FastifyRequest } from 'fastify'
import type { Cipher } from '../../common/encoding'
import type { ServerSettings } from '../settings'
import { joinPairs, readAddress, readBody, readStream, type Call } from './call'
import type { Db } from './database'
import { dayOf } from './dates'
import { failureLine } from './log'
import { RawReply, Refused, refuse, Reply } from './operation'
import type { CallContext, Operation, SessionClaim, User } from './operation'
import { askOwn, isOwnAddress } from './own'
import { mayUse } from './rights'
import { findSession, noteActivity, sessionCookie, startSession } from './sessions'

/** What the server works with while it runs. */
export interface Platform {
  settings: ServerSettings
  db: Db
  cipher: Cipher
  operations: ReadonlyMap<string, Operation>
  clock: () => Date
  log: (line: string) => void
}

const usualBodyLimit = 4 * 1024 * 1024
const plainText = { 'content-type': 'text/plain; charset=utf-8' }

/** A refusal for want of a session or a right. */
class Denied extends Refused {}

/** Answers every address of an operation. A refusal is an ordinary answer, so that the client can read its text. */
export function answerOperations(platform: Platform) {
  return async (request: FastifyRequest, response: FastifyReply): Promise<FastifyReply> => {
    let operation: Operation | undefined
    try {
      const call = readAddress(request.url)
      operation = platform.operations.get(call.name)
      const fields = await readFields(request, call, operation)
      // A message to a person is posted to the handler address without a name.
      if (!call.name && fields.has('usercode') && fields.has('msg')) {
        operation = platform.operations.get('SendWxMessage')
      }
      const known =
        operation ?? refuse(call.name ? `服务器没有操作 ${call.name.slice(0, 100)}` : '没有指明操作')
      return send(response, await run(platform, known, fields, request, response))
    } catch (error) {
      const refused = error instanceof Refused ? error : new Refused('服务器处理失败，请稍后再试')
      if (refused !== error && !request.raw.readableAborted) {
        platform.log(failureLine(operation?.name ?? request.method, error, platform.clock()))
      }
      if (!operation?.declaration.page) return send(response, refusal(refused.message, refused.rest))
      const status = refused instanceof Denied ? 403 : refused === error ? 400 : 500
      return send(response, new RawReply(refused.message, plainText, status))
    }
  }
}

async function readFields(request: FastifyRequest, call: Call, operation?: Operation) {
  const limit = operation?.declaration.bodyLimit ?? usualBodyLimit
  const body = request.body ? await readStream(request.body as AsyncIterable<Buffer>, limit) : ''
  // Some addresses repeat what the body says.
  return new Map([...joinPairs(call.pairs), ...joinPairs(readBody(body))])
}

async function run(
  platform: Platform,
  operation: Operation,
  fields: Map<string, string>,
  request: FastifyRequest,
  response: FastifyReply,
): Promise<unknown> {
  const { db, settings, cipher } = platform
  const { declaration } = operation
  const now = platform.clock()
  const claim = readClaim(request, cipher, declaration.page)
  const session = findSession(db, claim, now, settings.sessionHours)
  if (!mayUse(session?.user, declaration.right)) {
    if (session) throw new Denied('没有使用这项功能的权限')
    throw new Denied('没有登录或登录已失效，请重新登录', { nosession: true })
  }

  const read = (name: string): string => {
    const sent = fields.get(name) ?? ''
    if (declaration.plain || !sent) return sent
    // An address written by hand may carry the "+" of an encoded text as it is, which reads as a blank.
    return cipher.decode(sent.replaceAll(' ', '+')) || refuse(`参数 ${name.slice(0, 100)} 无法解码`)
  }
  const declared = Object.entries(declaration.fields ?? {})
  const known = new Set(['sys_auto', ...declared.map(([name]) => name)])
  const others = declaration.takesRest ? [...fields.keys()].filter((name) => !known.has(name)) : []
  const values = Object.fromEntries(declared.map(([name, field]) => [name, field(read(name), name)]))
  const auto = read('sys_auto') === '1'
  if (session && (!auto || declaration.keepsAlive)) noteActivity(db, session, now, settings.sessionHours)

  const setCookie = (name: string, value: string) => {
    const options = {
      path: '/',
      httpOnly: true,
      sameSite: 'strict',
      secure: request.protocol === 'https',
    } as const
    if (value) response.setCookie(name, value, options)
    else response.clearCookie(name, options)
  }
  const context: CallContext<User | undefined> = {
    db,
    settings,
    cipher,
    now,
    user: session?.user,
    businessDate: session?.businessDate ?? dayOf(now),
    ip: request.ip,
    rest: Object.fromEntries(others.map((name) => [name, read(name)])),
    claim,
    cookie: (name) => request.cookies[name] ?? '',
    setCookie,
    signIn(person, businessDate) {
      const info = startSession(db, person, now, businessDate)
      setCookie(sessionCookie, info)
      return info
    },
    own: (url, asked) => (isOwnAddress(url, request) ? askOwn(request, url, asked) : undefined),
    ...(request.isMultipart() ? { parts: (options) => request.parts(options) } : {}),
  }
  return operation.run(values, context)
}

/** The header names the session; pictures, frames and new windows send the cookie alone. */
function readClaim(request: FastifyRequest, cipher: Cipher, isPage = false): SessionClaim {
  const { token, 'sec-fetch-site': site } = request.headers
  if (!token) {
    // Browsers send it for another program's pages on this host too: these may open pages, but not act for the user.
    const counts = isPage || site !== 'same-site'
    return { info: counts ? (request.cookies[sessionCookie] ?? '') : '' }
  }
  const [person = '', info = ''] = cipher.decode(String(token)).split('&')
  return { person, info }
}

function refusal(message: string, rest: Record<string, unknown> = {}): Reply {
  return new Reply({ bsuc: false, msg: message, ...rest })
}

function send(response: FastifyReply, answer: unknown): FastifyReply {
  if (answer instanceof RawReply) {
    return response.code(answer.status).headers(answer.headers).send(answer.body)
  }
  const body = answer instanceof Reply ? answer.body : { bsuc: true, msg: '', result: answer }
  if (typeof body === 'string') return response.headers(plainText).send(body)
  return response.type('application/json; charset=utf-8').send(JSON.stringify(body))
}
