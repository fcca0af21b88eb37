import { randomUUID } from 'node:crypto'
import type { FastifyInstance } from 'fastify'
import { isOwnAddress } from '../core/own'

/** Stands in for a messaging platform's authorisation page: sends the browser back with a code, as that does. */
export function addAuthorizePage(app: FastifyInstance): void {
  app.get<{ Querystring: Record<string, unknown> }>('/demo/authorize', (request, response) => {
    const { redirect_uri: back, state } = request.query
    const url = typeof back === 'string' && URL.canParse(back) ? new URL(back) : undefined
    if (!url || !isOwnAddress(url, request)) {
      return response.code(400).type('text/plain; charset=utf-8').send('返回地址无效')
    }
    url.searchParams.set('code', randomUUID())
    url.searchParams.set('state', typeof state === 'string' ? state : '')
    return response.redirect(url.href)
  })
}
