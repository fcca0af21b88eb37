import { existsSync } from 'node:fs'
import { basename, dirname, join } from 'node:path'
import files from '@fastify/static'
import type { FastifyInstance } from 'fastify'
import type { ServerSettings } from './settings'

const entry = '/zolva/go.htm'

/** Serves the built web client with the page-wide settings of this server. */
export function serveClient(app: FastifyInstance, settings: ServerSettings): void {
  const { encodingKey, clientSettings, clientFolder, mapKey } = settings
  const maps = mapKey && { mapKey, mapServicePath: '_AMapService' }
  // Invoices that phones photograph go to a service of the company's own; this server plays one.
  const phone = { invoiceUrl: '/demo/invoice/ocr' }
  const shared = { ...maps, phone, ...clientSettings, encodingKey }
  const pageSettings = JSON.stringify(shared).replaceAll('<', '\\u003c')

  // The entry page is empty without a route. Phones have a home of their own, which signs people in too.
  for (const path of ['/', '/zolva', '/zolva/']) {
    app.get(path, ({ headers }, response) =>
      response.redirect(entry + (headers['user-agent']?.includes('Mobile') ? '#/app' : '#/login')),
    )
  }
  // Stored designs name the client's pictures by this address too.
  app.get<{ Params: { name: string } }>('/assets/img/:name', ({ params }, response) =>
    response.redirect(`/zolva/img/${encodeURIComponent(params.name)}`),
  )
  app.get('/zolva/settings.js', (_, response) =>
    response
      .type('text/javascript; charset=utf-8')
      .header('cache-control', 'no-cache')
      .send(`window.zolvaSettings = ${pageSettings}\n`),
  )
  // Pages that were open before an update still ask for parts of their own version (`build` in scripts/tools.mjs).
  const versions = [clientFolder, `${clientFolder}.former`]
  serveFolders(app, '/zolva/', versions)
  serveFolders(
    app,
    '/shell/',
    versions.map((folder) => join(folder, 'shell')),
    ['index.html'],
  )
}

/** The first folder that has a file serves it. Without a build there is none, and the server starts all the same. */
function serveFolders(app: FastifyInstance, prefix: string, folders: string[], index: string[] = []): void {
  const root = folders.filter((folder) => existsSync(folder))
  if (!root.length) return
  if (index.length) app.get(prefix.slice(0, -1), (_, response) => response.redirect(prefix))
  app.register(files, {
    root,
    prefix,
    index,
    decorateReply: false,
    preCompressed: true,
    cacheControl: false,
    setHeaders(response, path) {
      // Names of built assets change with their content.
      const lasting = basename(dirname(path)) === 'assets'
      response.header('cache-control', lasting ? 'public, max-age=31536000, immutable' : 'no-cache')
    },
  })
}
