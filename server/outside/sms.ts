import { appendFileSync, mkdirSync } from 'node:fs'
import { dirname, join } from 'node:path'
import type { ServerSettings } from '../settings'

/** There is no message gateway: text messages are written here, one JSON record a line. */
export function smsOutbox({ dataFolder }: Pick<ServerSettings, 'dataFolder'>): string {
  return join(dataFolder, 'outbox', 'sms.log')
}

export function sendSms(settings: ServerSettings, mobile: string, text: string, now: Date): void {
  const file = smsOutbox(settings)
  mkdirSync(dirname(file), { recursive: true })
  appendFileSync(file, `${JSON.stringify({ time: now.toISOString(), to: mobile, text })}\n`, { mode: 0o600 })
}
