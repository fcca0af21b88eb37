import type { MailServer } from './mail-server'
import { playedServer } from './played-server'
import { realServer } from './real-server'

/** The demo company's own domain is played by this server, so that the demo needs no other. */
export const serverAt = (host: string): MailServer =>
  /(^|\.)example\.com$/.test(host) ? playedServer : realServer
