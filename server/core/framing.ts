import type { FastifyInstance } from 'fastify'
import type { ServerSettings } from './settings'

/**
 * Only our own pages, phone apps of other origins and the programs that the settings name may show a page of this server
 * in a frame. On anybody else's page, an unseen frame could take the clicks of a reader who is signed in here.
 */
export function limitFraming(app: FastifyInstance, { phoneAppOrigins, frameOrigins }: ServerSettings): void {
  const policy = ["frame-ancestors 'self'", ...phoneAppOrigins, ...frameOrigins].join(' ')
  app.addHook('onRequest', (_request, response, done) => {
    // Files have a policy of their own, which takes the place of this one.
    response.header('content-security-policy', policy)
    done()
  })
}
