import { fileURLToPath } from 'node:url'
import files from '@fastify/static'
import type { FastifyInstance } from 'fastify'

/** Serves the pictures of the phone app's banner, each at its own address. */
export function serveBanners(app: FastifyInstance): void {
  app.register(files, {
    root: fileURLToPath(new URL('../demo/banners/', import.meta.url)),
    wildcard: false,
    decorateReply: false,
    index: false,
  })
}
