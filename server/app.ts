/*
 * Assembles the HTTP server: limits on what comes in, plugins, error replies, the routes of the
 * operations, and the client's files. Addresses and headers are checked before a body is read, and
 * bodies are handed on as streams. All operation paths lead to one handler, which gets settings,
 * database, clock, log and cipher from here. The order of registration matters, since hooks run in
 * the order they were added and compression applies to routes added after it.
 */
import compress from '@fastify/compress'
import cookies from '@fastify/cookie'
import multipart from '@fastify/multipart'
import fastify, { type FastifyError, type FastifyInstance } from 'fastify'
import { createCipher } from '../common/encoding'
import { namedUser } from './accounts/user-info'
import { companyOf } from './company/company'
import { answerOperations } from './core/answer'
import { largestHeaders, longestAddress, longestPath, operationPaths } from './core/call'
import { serveClient } from './core/client'
import type { Db } from './core/database'
import { limitFraming } from './core/framing'
import { limitIntake } from './core/intake'
import { failureLine } from './core/log'
import type { Operation } from './core/operation'
import { endsInOrder } from './core/orderly-end'
import type { ServerSettings } from './core/settings'
import { operations as allOperations } from './operations'
import { addAuthorizePage } from './outside/authorize'
import { addInvoiceReader } from './outside/recognition'
import { serveBanners } from './phone/banners'
import { serveScreenPictures } from './screen-pictures'

/**
 * Each part has a default for normal running; a test replaces the clock, the log or the
 * operations.
 */
export interface AppOptions {
  operations?: Operation[]
  clock?: () => Date
  log?: (line: string) => void
}

/** The platform server, ready to listen or to be asked by a test. */
export function createApp(settings: ServerSettings, db: Db, options: AppOptions = {}): FastifyInstance {
  const { operations = allOperations, clock = () => new Date(), log = console.error } = options
  // Node's header limit counts the request line together with the headers, so it has to leave room
  // for the longest address. The hook below then limits the path and the headers separately.
  const app = fastify({
    http: { maxHeaderSize: longestAddress },
    // Whoever needs what an address asks for reads it there.
    routerOptions: { querystringParser: () => ({}) },
    trustProxy: settings.proxies,
    requestTimeout: 600_000,
    forceCloseConnections: true,
  })
  // Without `done` the request goes no further: the reply that was sent is its end. The query
  // isn't part of the measured path.
  app.addHook('onRequest', (request, response, done) => {
    const [path = ''] = request.url.split('?', 1)
    // `rawHeaders` is a flat list of names and values in turn, so the sum covers both.
    const headerSize = request.raw.rawHeaders.reduce((size, { length }) => size + length, 0)
    if (path.length > longestPath) response.code(414).type('text/plain; charset=utf-8').send('地址太长')
    else if (headerSize > largestHeaders)
      response.code(431).type('text/plain; charset=utf-8').send('请求头太大')
    else done()
  })
  limitIntake(app)
  limitFraming(app, settings)
  app.register(cookies)
  app.register(multipart)
  // Usual replies are compressed on the spot: in the thread pool they would wait behind password checks.
  app.register(compress, { global: false, syncThreshold: 256 * 1024 })
  // Takes away Fastify's own parsers for JSON and text, which would otherwise win over `*`. The
  // parser of the multipart plugin survives, because a registered plugin is loaded later than this
  // line runs.
  app.removeAllContentTypeParsers()
  // Any other body is read by the operation that it is for, which knows how large it may be.
  app.addContentTypeParser('*', (_request, payload, done) => {
    // Passes on the stream unread.
    done(null, payload)
  })
  app.setNotFoundHandler((_request, response) =>
    response.code(404).type('text/plain; charset=utf-8').send('页面不存在'),
  )
  // An error without a status counts as 500. Failures from 500 up are logged, while the caller
  // gets the same general text for all of them, with no detail of the error.
  app.setErrorHandler<FastifyError>((error, request, response) => {
    const { statusCode = 500 } = error
    if (statusCode >= 500) log(failureLine(request.method, error, clock()))
    return response.code(statusCode).type('text/plain; charset=utf-8').send('服务器不能处理这个请求')
  })

  const cipher = createCipher(settings.encodingKey)
  // The operations go into a Map, where names such as `constructor` or `__proto__` find nothing
  // unless an operation is really called that.
  const answer = answerOperations({
    settings,
    db,
    clock,
    log,
    cipher,
    // The clock is read at each call, so a token's age is measured at the time of its request.
    // `visit` adds what belongs to the single request.
    readUserInfo: (userinfo, visit) => namedUser(userinfo, { db, settings, cipher, now: clock(), ...visit }),
    operations: new Map(operations.map((operation) => [operation.name, operation])),
  })
  const handler = endsInOrder(app, answer)
  // The compression knows only routes that are added after it has loaded.
  app.after(() => {
    for (const url of operationPaths) app.route({ method: ['GET', 'POST'], url, handler })
  })
  addAuthorizePage(app, settings, db, clock)
  addInvoiceReader(app)
  // Looks the company up once, while the server is being built; the login texts below look it up
  // at each request.
  serveBanners(app, companyOf(db))
  app.get('/zolva/lang/login.json', () => {
    const { platformName, staff } = companyOf(db)
    // Falls back to the first company's name if no platform name is set. With no company either,
    // the title is undefined and drops out of the JSON.
    return { loginTitle: platformName ?? staff.companies[0]?.name }
  })
  serveScreenPictures(app)
  serveClient(app, settings)
  return app
}
