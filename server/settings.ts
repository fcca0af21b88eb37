import { resolve } from 'node:path'

export interface ServerSettings {
  port: number
  host: string
  /** Holds the database, the encoding key and uploaded files. */
  dataFolder: string
  /** The built web client. */
  clientFolder: string
  /** The password of the demo users; without it one is made at the first start. */
  demoPassword: string
  /** The key of the value encoding; without it one is made in the data folder. */
  encodingKey: string
  /** Inner addresses ("localhost:9000", "10.0.0.5") that the server may fetch from for its users. */
  relayHosts: string[]
  /** How many hours the time in a phone app's sign-on token may be off. */
  signOnHours: number
}

export function readSettings(env: NodeJS.ProcessEnv): ServerSettings {
  return {
    port: Number(env.PORT || 8080),
    host: env.HOST || '127.0.0.1',
    dataFolder: resolve(env.DATA_DIR || 'data'),
    clientFolder: resolve('dist'),
    demoPassword: env.DEMO_PASSWORD ?? '',
    encodingKey: env.ENCODING_KEY ?? '',
    relayHosts: (env.RELAY_HOSTS ?? '')
      .split(',')
      .map((host) => host.trim())
      .filter(Boolean),
    signOnHours: Number(env.SIGN_ON_HOURS || 24),
  }
}
