import type { Socket } from 'node:net'
import type { FastifyInstance } from 'fastify'
import { throwAway } from './body'

/**
 * Browsers and proxies wait for an answer before they send the next request. They may have it a moment before the server
 * hears that it went out.
 */
const mostAhead = 10

/** Keeps a connection from bringing more than the server has asked for. */
export function limitIntake(app: FastifyInstance): void {
  /** How many requests of a connection are under way. */
  const begun = new WeakMap<Socket, number>()
  app.addHook('onRequest', (request, response, done) => {
    const { socket } = request.raw
    const count = (change: number) => begun.set(socket, (begun.get(socket) ?? 0) + change)
    // Node would begin all of them at once.
    if ((begun.get(socket) ?? 0) > mostAhead) {
      response.hijack()
      socket.destroy()
      return
    }
    count(1)
    response.raw.once('finish', () => count(-1))
    done()
  })
  // Node itself would take in as fast as it comes what nobody has read before the answer.
  app.addHook('onSend', ({ raw }, _response, _payload, done) => {
    const { 'content-length': size, 'transfer-encoding': isInPieces } = raw.headers
    if ((Number(size) || isInPieces) && !raw.readableDidRead) void throwAway(raw)
    done()
  })
}
