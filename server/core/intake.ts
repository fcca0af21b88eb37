import type { Socket } from 'node:net'
import type { FastifyInstance } from 'fastify'
import { throwAway } from './body'

/** Keeps a connection from bringing more than the server has asked for. */
export function limitIntake(app: FastifyInstance): void {
  const busy = new WeakSet<Socket>()
  app.addHook('onRequest', (request, response, done) => {
    const { socket } = request.raw
    // Browsers and proxies wait for an answer before they send the next request. Node would begin them all at once.
    if (busy.has(socket)) {
      response.hijack()
      socket.destroy()
      return
    }
    busy.add(socket)
    response.raw.once('finish', () => busy.delete(socket))
    done()
  })
  // Node itself would take in as fast as it comes what nobody has read before the answer.
  app.addHook('onSend', ({ raw }, _response, _payload, done) => {
    const { 'content-length': size, 'transfer-encoding': isInPieces } = raw.headers
    if ((Number(size) || isInPieces) && !raw.readableDidRead) void throwAway(raw)
    done()
  })
}
