import { randomUUID } from 'node:crypto'
import type { FastifyInstance } from 'fastify'
import type { Db } from '../core/database'
import { isOwnAddress } from '../core/own-requests'
import type { ServerSettings } from '../core/settings'
import { issueTicket, visitorCookie } from './wechat-users'

const path = '/demo/authorize'

/**
 * Stands in for a messaging platform's authorisation page: sends the browser back with a code, as that does. Every
 * browser is a user of the platform. It is there only where the settings send browsers to it.
 */
export function addAuthorizePage(
  app: FastifyInstance,
  { clientSettings }: Pick<ServerSettings, 'clientSettings'>,
  db: Db,
  clock: () => Date,
): void {
  if (!String(clientSettings.wxAuthorizeUrl).endsWith(path)) return
  app.get(path, (request, response) => {
    const asked = new URLSearchParams(request.url.replace(/^[^?]*/, ''))
    const back = asked.get('redirect_uri') ?? ''
    const url = URL.canParse(back) ? new URL(back) : undefined
    if (!url || !isOwnAddress(url, request)) {
      return response.code(400).type('text/plain; charset=utf-8').send('返回地址无效')
    }
    const known = request.cookies[visitorCookie] ?? ''
    const visitor = /^[\da-f-]{36}$/.test(known) ? known : randomUUID()
    response.setCookie(visitorCookie, visitor, {
      path: '/',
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
