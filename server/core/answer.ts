import { finished, type Readable } from 'node:stream'
import type { FastifyReply, FastifyRequest } from 'fastify'
import type { Cipher } from '../../common/encoding'
import { inAppHeader } from '../../common/in-app'
import { say } from '../../common/sentence'
import { decodeValue, defaultBodyLimit, longestSilence, readBody, smallBodyLimit } from './body'
import { joinPairs, readAddress, type Call } from './call'
import { readCaller, type Caller } from './caller'
import { isInUse, isOnFullDisk, untilFree, type Db } from './database'
import { dayOf } from './dates'
import { FileReply, openFile } from './file-reply'
import { jsonInPieces, jsonReply } from './json-reply'
import { noteCaller } from './intake'
import { createKeptAnswers, keepAnswer, readName } from './kept-answers'
import { failureLine } from './log'
import { networkOf } from './network'
import { bodyOf, guest, RawReply, Refused, refuse, Reply } from './operation'
import type { CallContext, Operation, User } from './operation'
import { askOwn, isOwnAddress, isRelayed } from './own-requests'
import { page, paragraph } from './page'
import { placeOf, type Visit } from './places'
import { countStored, megabyte, refuseOnFullDisk } from './quota'
import { dataInUse, fullDisk, undecided } from './refusal'
import { workFor, yieldToOthers } from './pace'
import { mayUse } from './rights'
import { findSession, noteActivity, renewSession, sessionCookie, type Session } from './sessions'
import type { ServerSettings } from './settings'
import { openShared, SharedReply } from './shared-reply'
import { createTurns, type Turns } from './turns'

/** What the server works with while it runs. */
interface Platform {
  settings: ServerSettings
  db: Db
  cipher: Cipher
  operations: ReadonlyMap<string, Operation>
  clock: () => Date
  log: (line: string) => void
  readUserInfo: (userinfo: string, visit: Visit) => NamedUser
}

/** Whom a request itself names. */
export interface NamedUser {
  code: string
  /** Refuses a wrong password. */
  verify: () => Promise<User>
}

/** A request on its way to the handler. */
interface PreparedRequest {
  request: FastifyRequest
  fields: Map<string, string>
  caller: Caller
  takeTurn: CallContext['takeTurn']
  hangUp: CallContext['hangUp']
}

const longestMessage = 10_000
/** Of a body, in bytes. */
const largestWithoutTurn = megabyte
/**
 * Whoever asks for much at once waits behind their own requests, and nobody behind theirs. Three devices fit in: a browser
 * has six requests under way at most.
 */
const requests = createTurns({ atOnce: Infinity, forOne: 24 })
/** Of these, the ones that this server works at, or whose answers take its memory. */
const atWork = createTurns({ atOnce: Infinity, forOne: 8 })
/** And those that ask the database or another server for long: who has many charts can open and save records meanwhile. */
const asking = createTurns({ atOnce: Infinity, forOne: 6 })
const largeRequests = createTurns({ atOnce: 8, forOne: 2 })
const plainText = { 'content-type': 'text/plain; charset=utf-8' }

/** A refusal for want of a session or a right. */
class Denied extends Refused {}

/** Answers every address of an operation. A refusal is an ordinary answer, so that the client can read its text. */
export function answerOperations(platform: Platform) {
  const answers = createKeptAnswers(platform.db)
  return async (request: FastifyRequest, response: FastifyReply): Promise<FastifyReply> => {
    let operation: Operation | undefined
    let turns: ReturnType<typeof turnsOf> | undefined
    try {
      const call = readAddress(request.url)
      const unnamed = call.name ? undefined : await readFields(request, call, smallBodyLimit)
      // A message to a person is posted to the handler address without a name.
      const name = unnamed?.has('usercode') && unnamed.has('msg') ? 'SendWxMessage' : call.name
      const found =
        platform.operations.get(name) ??
        refuse(name ? say`服务器没有操作 ${name.slice(0, 100)}` : say`没有指明操作`)
      operation = found

      const { right, userinfo, bodyLimit = defaultBodyLimit } = operation.declaration
      const caller = readCaller(request, response, platform, operation.declaration)
      // Before the body: that of a refused caller is thrown away unread.
      const session = admit(platform, operation, caller, userinfo)
      if (session) noteCaller(request, session.user.code)
      const limit = session && right !== 'open' ? bodyLimit : Math.min(bodyLimit, smallBodyLimit)
      const person = session?.user.code ?? placeOf(platform.db, { ip: request.ip, cookie: caller.cookie })
      const { take, makeRoom } = (turns = turnsOf(person, request))
      const asker = { person, makeRoom }
      const size = request.body ? Math.min(sizeOf(request), limit) : 0
      const read = () => workFor(asker, () => readFields(request, call, limit))
      // First, so that no turn is held by a slow line, nor by somebody who never sends the end.
      const small = unnamed ?? (size > smallBodyLimit ? undefined : await read())
      // What comes in parts goes to the disk as it comes, which can take minutes.
      if (!request.isMultipart()) {
        await take(requests)
        await take(atWork)
      }
      if (size > largestWithoutTurn) await take()
      const fields = small ?? (await read())
      const asked = { request, fields, caller, takeTurn: take, hangUp: () => hangUpOf(response) }
      const answer = await workFor(asker, async () => serialized(await run(platform, found, asked, answers)))
      // It is read as it goes out, or there for all, however long that takes.
      if (answer instanceof FileReply || answer instanceof SharedReply) turns.end()
      return send(response, answer)
    } catch (error) {
      const refused = error instanceof Refused ? error : unforeseen(error)
      if (refused !== error && !request.raw.readableAborted) {
        platform.log(failureLine(operation?.name ?? request.method, error, platform.clock()))
      }
      // Refusals quote what was sent, which may be megabytes.
      const message = refused.message.slice(0, longestMessage)
      if (!operation?.declaration.page) return send(response, await serialized(refusal(message, refused)))
      const status = refused instanceof Denied ? 403 : refused === error ? 400 : 500
      // In a tab people read it as a page; a client that asks for a file takes the text.
      const isRead = request.headers.accept?.includes('text/html')
      if (isRead) return send(response, page('', paragraph(refused.reason), { status }))
      return send(response, new RawReply(message, plainText, status))
    } finally {
      turns?.endWith(response)
    }
  }
}

const unforeseen = (error: unknown) =>
  isInUse(error) ? dataInUse() : undecided(isOnFullDisk(error) ? fullDisk : '服务器处理失败，请稍后再试')

/** The body's, which is unknown when it comes in pieces. */
const sizeOf = ({ headers }: FastifyRequest) => Number(headers['content-length'] ?? Infinity)

function hangUpOf({ raw }: FastifyReply): AbortSignal {
  const ending = new AbortController()
  if (raw.destroyed) ending.abort()
  else raw.once('close', () => ending.abort())
  return ending.signal
}

/** The turns of one request. What it asks for twice is waited for once. */
function turnsOf(person: string, request: FastifyRequest) {
  const taken = new Map<Turns, Promise<() => void>>()
  const nothing = () => undefined
  const end = () => {
    for (const turn of taken.values()) void turn.then((endOne) => endOne(), nothing)
  }
  function hold(turns: Turns): Promise<() => void> {
    // What the server asks of itself belongs to a request that may have the last turn.
    const turn = taken.get(turns) ?? (isRelayed(request) ? Promise.resolve(nothing) : turns.begin(person))
    taken.set(turns, turn)
    return turn
  }
  return {
    end,
    async take(turns = largeRequests): Promise<void> {
      await hold(turns)
      if (request.raw.socket?.destroyed) refuse('请求已中断')
    },
    /** Whatever is begun is done, also when its sender has gone. */
    async makeRoom(): Promise<void> {
      const endWork = await taken.get(atWork)
      endWork?.()
      // Who has a rarer turn doesn't wait for others, who may wait for that one.
      const isRare = [...taken.keys()].some((turns) => turns !== requests && turns !== atWork)
      if (!isRare) await hold(asking)
    },
    /** The work is done. Its answer takes memory until it has gone out. */
    endWith({ raw }: FastifyReply): void {
      if (raw.destroyed) end()
      else finished(raw, end)
    },
  }
}

/** The caller's session, if they have one. Who has not the operation's right is refused. */
function admit(
  { db, settings, clock }: Platform,
  operation: Operation,
  { claim }: Caller,
  mayNameUser = false,
): Session | undefined {
  const session = findSession(db, claim, clock(), settings.sessionHours)
  const { right, guests } = operation.declaration
  if (mayUse(session?.user, right) || (!session && (guests || mayNameUser))) return session
  if (session) throw new Denied('没有使用这项功能的权限')
  throw new Denied('没有登录或登录已失效，请重新登录', { nosession: true })
}

/** The user whom the request names with their password; nothing when their session is alive or nobody is named. */
async function signOn(
  { db, settings, clock, readUserInfo }: Platform,
  { declaration }: Operation,
  { request, fields, caller }: PreparedRequest,
): Promise<User | undefined> {
  const userinfo = declaration.userinfo && fields.get('userinfo')
  if (!userinfo) return undefined
  const { code, verify } = readUserInfo(userinfo, { ip: request.ip, cookie: caller.cookie })
  if (findSession(db, caller.claim, clock(), settings.sessionHours)?.user.code === code) return undefined
  const user = await verify()
  if (!mayUse(user, declaration.right)) throw new Denied('没有使用这项功能的权限')
  return user
}

async function readFields(request: FastifyRequest, call: Call, limit: number): Promise<Map<string, string>> {
  const body = request.body ? await readBody(request.body as Readable, limit) : []
  // Some addresses repeat what the body says.
  return new Map([...joinPairs(call.pairs), ...joinPairs(body)])
}

async function readValues({ declaration }: Operation, fields: Map<string, string>, key: string) {
  const read = async (name: string): Promise<string> => {
    const sent = fields.get(name) ?? ''
    if (declaration.plain || !sent) return sent
    return (await decodeValue(sent, key)) || refuse(say`参数 ${name.slice(0, 100)} 无法解码`)
  }
  const values: Record<string, unknown> = {}
  for (const [name, field] of Object.entries(declaration.fields ?? {})) {
    values[name] = await field(await read(name), name)
  }
  const rest: [string, string][] = []
  for (const name of declaration.takesRest ? fields.keys() : []) {
    if (name !== 'sys_auto' && !Object.hasOwn(values, name)) rest.push([name, await read(name)])
  }
  return { values, rest: Object.fromEntries(rest), auto: (await read('sys_auto')) === '1' }
}

async function run(
  platform: Platform,
  operation: Operation,
  asked: PreparedRequest,
  answers: ReturnType<typeof createKeptAnswers>,
): Promise<unknown> {
  const { request, fields, caller, takeTurn, hangUp } = asked
  const { db, settings, cipher } = platform
  const { values, rest, auto } = await readValues(operation, fields, settings.encodingKey)
  const { changes, changesUnnamed } = operation.declaration
  const requestSize = [...fields].reduce(
    (sum, [name, { length }]) => sum + name.length + length,
    request.url.length,
  )
  if (changes) await refuseOnFullDisk(settings.dataFolder, requestSize)
  // What comes in parts is stored once all of it is there.
  if ((changes || changesUnnamed) && !request.isMultipart()) await untilFree(db)
  const named = await signOn(platform, operation, asked)
  // Most handlers do their work in one go.
  await yieldToOthers()
  // Once more: a body can take minutes to arrive, and the session may have been ended meanwhile.
  const session = named ? undefined : admit(platform, operation, caller)
  const now = platform.clock()
  if (session && (!auto || operation.declaration.keepsAlive)) {
    noteActivity(db, session, now, settings.sessionHours)
  }

  const isInApp = inAppHeader in request.headers
  const context: CallContext<User | undefined> = {
    ...caller,
    db,
    settings,
    cipher,
    now,
    user:
      named ??
      session?.user ??
      (operation.declaration.guests ? { ...guest, address: networkOf(request.ip) } : undefined),
    businessDate: (!isInApp && session?.businessDate) || dayOf(now),
    ip: request.ip,
    rest,
    requestSize,
    signIn(person, chosenDate) {
      const info = renewSession(db, caller.cookie(sessionCookie), {
        person,
        now,
        chosenDate: isInApp ? undefined : chosenDate,
        sessionHours: settings.sessionHours,
      })
      caller.setCookie(sessionCookie, info)
      return info
    },
    takeTurn,
    hangUp,
    findEarlier: answers.findEarlier,
    own: (url, asked) => (isOwnAddress(url, request) ? askOwn(request, url, asked) : undefined),
    ...(request.isMultipart() ? { parts: (options) => request.parts(options) } : {}),
  }
  const work = () => operation.run(values, context)
  const change = typeof changes === 'function' ? changes(values as never) : changes
  const { code: person } = context.user ?? guest
  // Without a session, nobody stores more than a new password.
  if (changes && person) countStored(person, now, requestSize)
  // What comes in parts is read by the operation, which knows it by a name in them.
  const name = change && person && !context.parts && readName(request.headers)
  if (!name) return work()
  const repeatable = { ...name, person, now }
  context.keepAnswer = (answer) => keepAnswer(db, repeatable, answer)
  return answers.answerOnce(repeatable, change, work)
}

function refusal(msg: string, { message, reason, rest }: Refused): Reply {
  const isSentence = typeof reason !== 'string' && msg === message
  return new Reply({ bsuc: false, msg, ...(isSentence && { said: reason }), ...rest })
}

function send(response: FastifyReply, reply: RawReply): FastifyReply {
  const { body, headers, status } = openedFor(response.request, reply)
  response.code(status).headers(headers)
  // Of a phone that has lost its connection nothing is heard any more. Players stop reading when somebody pauses.
  if (!(reply instanceof FileReply)) response.raw.setTimeout(longestSilence, () => response.raw.destroy())
  // Files go as they are: viewers and the office plug-in read their length. What is shared has been compressed before.
  const isJson = String(headers['content-type']).startsWith('application/json')
  if (!isJson || reply instanceof SharedReply) return response.send(body)
  response.compress(body)
  return response
}

/** As much of the reply as the caller needs. */
function openedFor({ headers }: FastifyRequest, reply: RawReply): RawReply {
  if (reply instanceof SharedReply) return openShared(reply, headers)
  // Files have no version by which a browser could tell that its other parts are still good.
  if (reply instanceof FileReply) return openFile(reply, headers['if-range'] ? undefined : headers.range)
  return reply
}

async function serialized(answer: unknown): Promise<RawReply> {
  if (answer instanceof RawReply) return answer
  const body = bodyOf(answer)
  if (typeof body === 'string') return new RawReply(body, plainText)
  return jsonReply(await jsonInPieces(body))
}
