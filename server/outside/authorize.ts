import { randomUUID } from 'node:crypto'
import type { FastifyInstance } from 'fastify'
import type { Db } from '../core/database'
import { isOwnAddress } from '../core/own'
import { issueTicket } from './wechat-users'

const visitorCookie = 'demo_wechat_user'

/**
 * Stands in for a messaging platform's authorisation page: sends the browser back with a code, as that does. Every
 * browser is a user of the platform.
 */
export function addAuthorizePage(app: FastifyInstance, db: Db, clock: () => Date): void {
  app.get('/demo/authorize', (request, response) => {
    const asked = new URLSearchParams(request.url.replace(/^[^?]*/, ''))
    const back = asked.get('redirect_uri') ?? ''
    const url = URL.canParse(back) ? new URL(back) : undefined
    if (!url || !isOwnAddress(url, request)) {
      return response.code(400).type('text/plain; charset=utf-8').send('返回地址无效')
    }
    const visitor = request.cookies[visitorCookie] || randomUUID()
    response.setCookie(visitorCookie, visitor, {
      path: '/demo/authorize',
      httpOnly: true,
      sameSite: 'lax',
      secure: request.protocol === 'https',
      maxAge: 365 * 24 * 3600,
    })
    url.searchParams.set('code', issueTicket(db, 'code', visitor, clock()))
    url.searchParams.set('state', asked.get('state') ?? '')
    return response.redirect(url.href)
  })
}
