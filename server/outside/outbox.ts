import { appendFileSync, mkdirSync } from 'node:fs'
import { join } from 'node:path'
import type { ServerSettings } from '../core/settings'

/** What would go out by text message, mail or the phone app. */
export type Outbox = 'sms' | 'mail' | 'app'

export function outboxFile({ dataFolder }: Pick<ServerSettings, 'dataFolder'>, outbox: Outbox): string {
  return join(dataFolder, 'outbox', `${outbox}.log`)
}

/** There are no gateways: messages are written into a file, one JSON record a line. */
export function writeOutbox(
  settings: Pick<ServerSettings, 'dataFolder'>,
  outbox: Outbox,
  message: { to: string; text: string; phones?: string[] },
  now: Date,
): void {
  mkdirSync(join(settings.dataFolder, 'outbox'), { recursive: true })
  const line = `${JSON.stringify({ time: now.toISOString(), ...message })}\n`
  appendFileSync(outboxFile(settings, outbox), line, { mode: 0o600 })
}
