import files from '@fastify/static'
import type { FastifyInstance } from 'fastify'
import type { Company } from '../company/company'

/** Serves the pictures of the phone app's banner, each at its own address. */
export function serveBanners(app: FastifyInstance, { folder }: Company): void {
  app.register(files, {
    root: folder.find('banners'),
    wildcard: false,
    decorateReply: false,
    index: false,
  })
}
