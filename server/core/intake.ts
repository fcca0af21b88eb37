import type { ServerResponse } from 'node:http'
import type { Socket } from 'node:net'
import type { FastifyInstance, FastifyRequest } from 'fastify'
import { throwAway } from './body'
import { beginInTurn, lookAgain } from './pace'

/**
 * Browsers and proxies wait for an answer before they send the next request. They may have it a moment before the server
 * hears that it went out.
 */
const mostAhead = 10

/** Who has a session, by the headers that name it. Whoever makes some up counts by their address. */
const callers = new Map<string, string>()
const mostCallers = 10_000
const longestNames = 4000
const sentNames = ({ headers: { token = '', cookie = '' } }: FastifyRequest) => `${String(token)} ${cookie}`

/** From now on this person's requests begin in a turn of their own. */
export function noteCaller(request: FastifyRequest, person: string): void {
  if (callers.size >= mostCallers) callers.clear()
  const names = sentNames(request)
  // Not in the line of the work that they have begun, which would wait for all that they still begin.
  if (names.length <= longestNames) callers.set(names, `begins ${person}`)
}

/** Node tells only the first answer of a connection that nobody is there any more. */
function end(answer: ServerResponse): void {
  if (answer.socket) return
  answer.destroy()
  answer.emit('close')
}

/** Keeps a connection from bringing more than the server has asked for. */
export function limitIntake(app: FastifyInstance): void {
  /** The answers of each connection that are under way. */
  const begun = new WeakMap<Socket, Set<ServerResponse>>()
  app.server.on('connection', (socket: Socket) => {
    const answers = new Set<ServerResponse>()
    begun.set(socket, answers)
    socket.once('close', () => answers.forEach(end))
    lookAgain()
  })
  app.addHook('onRequest', (request, response, done) => {
    const { socket } = request.raw
    const answers = begun.get(socket)
    // Node would begin all of them at once.
    if (answers && answers.size > mostAhead) {
      response.hijack()
      socket.destroy()
      return
    }
    answers?.add(response.raw)
    response.raw.once('finish', () => answers?.delete(response.raw))
    beginInTurn(callers.get(sentNames(request)) ?? request.ip, done)
  })
  // Node itself would take in as fast as it comes what nobody has read before the answer.
  app.addHook('onSend', ({ raw }, _response, _payload, done) => {
    const { 'content-length': size, 'transfer-encoding': isInPieces } = raw.headers
    if ((Number(size) || isInPieces) && !raw.readableDidRead) void throwAway(raw)
    done()
  })
}
