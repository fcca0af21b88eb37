import { isIP } from 'node:net'
import { join, resolve } from 'node:path'
import { StartFailure } from './start-failure'
import { canonical } from './time-zone'

export interface ServerSettings {
  port: number
  /** Where people open the client, when another program serves it in front of this one. */
  pagePort: number
  pageHost: string
  host: string
  /** Addresses and networks ("10.0.0.0/24") of reverse proxies, whose word for where a request comes from counts. */
  proxies: string[]
  /** The folder of the company's own files; without it the demo company is served. */
  companyFolder: string
  /** Holds the database, the encoding key and uploaded files. */
  dataFolder: string
  /** The built web client. */
  clientFolder: string
  /** Of the company, which all its dates are in ("Asia/Shanghai"); without it `chooseTimeZone` finds one. */
  timeZone: string
  /** The password of the demo users; without it one is made at the first start. */
  demoPassword: string
  /** The key of the value encoding; without it one is made in the data folder. */
  encodingKey: string
  /** What the passwords of mail accounts are encrypted with; without it a key is made in the data folder. */
  mailKey: string
  /** Inner addresses ("localhost:9000", "10.0.0.5") that the server may fetch from for its users. */
  relayHosts: string[]
  /** How many hours the time in a phone app's sign-on token may be off. */
  signOnHours: number
  /** After how many hours without activity a session ends. */
  sessionHours: number
  /** Whether the sign-in page asks for a picture code. */
  captcha: boolean
  /** Key and security code of the map service. */
  mapKey: string
  mapSecurityCode: string
  /** The chat server whose page the main frame offers. */
  chatUrl: string
  /** What the client's page-wide settings hold beside the encoding key. */
  clientSettings: Record<string, unknown>
  /** Where phone apps run that don't come from this server, as the client's settings name them too. */
  phoneAppOrigins: string[]
  /** Of other programs whose pages may show ours in a frame. */
  frameOrigins: string[]
}

export function readSettings(env: NodeJS.ProcessEnv): ServerSettings {
  const number = (name: string, defaultValue: number): number => {
    const value = Number(env[name] || defaultValue)
    return value >= 0 ? value : fail(name, 'a number, 0 or more')
  }
  const port = number('PORT', 8080)
  const companyFolder = env.COMPANY_DIR && resolve(env.COMPANY_DIR)
  const host = env.HOST || '127.0.0.1'
  const clientSettings = readRecord(env, 'CLIENT_SETTINGS')
  return {
    port,
    pagePort: number('PAGE_PORT', port),
    pageHost: env.PAGE_HOST || host,
    host,
    proxies: readProxies(env),
    companyFolder: companyFolder ?? '',
    dataFolder: resolve(env.DATA_DIR || join(companyFolder ?? '', 'data')),
    clientFolder: resolve(env.CLIENT_DIR || 'dist'),
    timeZone: readTimeZone(env),
    demoPassword: env.DEMO_PASSWORD ?? '',
    encodingKey: readKey(env),
    mailKey: readMailKey(env),
    relayHosts: readList(env.RELAY_HOSTS),
    signOnHours: number('SIGN_ON_HOURS', 24),
    sessionHours: number('SESSION_HOURS', 8),
    captcha: env.CAPTCHA === '1',
    mapKey: env.MAP_KEY ?? '',
    mapSecurityCode: env.MAP_CODE ?? '',
    chatUrl: env.CHAT_URL ?? '',
    clientSettings,
    phoneAppOrigins: [clientSettings.phoneAppOrigins ?? []].flat().map(String).filter(isOrigin),
    frameOrigins: readFrameOrigins(env),
  }
}

function fail(name: string, expected: string): never {
  throw new StartFailure(`${name} must be ${expected}`)
}

const readList = (text = ''): string[] =>
  text
    .split(',')
    .map((entry) => entry.trim())
    .filter(Boolean)

function readProxies({ PROXY }: NodeJS.ProcessEnv): string[] {
  const proxies = readList(PROXY)
  const isAddress = (entry: string) => {
    const [address = '', bits = '32', ...rest] = entry.split('/')
    const isWhole = /^[1-9]\d*$/.test(bits) && Number(bits) <= (isIP(address) === 6 ? 128 : 32)
    return isIP(address) > 0 && isWhole && !rest.length
  }
  return proxies.every(isAddress)
    ? proxies
    : fail('PROXY', 'the address of a reverse proxy, such as 127.0.0.1')
}

/** Without "null", the origin of any page in a sandbox. */
const isOrigin = (text: string): boolean => /^[a-z][a-z\d+.-]*:\/\/[\w.:-]+$/i.test(text)

function readFrameOrigins({ FRAME_ORIGINS }: NodeJS.ProcessEnv): string[] {
  const origins = readList(FRAME_ORIGINS)
  return origins.every(isOrigin)
    ? origins
    : fail('FRAME_ORIGINS', 'an address without a path, such as https://portal.example.com')
}

/** An unknown one would pass for UTC without a word. */
function readTimeZone({ TZ: name = '' }: NodeJS.ProcessEnv): string {
  return !name || canonical(name) ? name : fail('TZ', 'the name of a time zone, such as Asia/Shanghai')
}

function readKey({ ENCODING_KEY: key = '' }: NodeJS.ProcessEnv): string {
  return !key || Buffer.byteLength(key) === 32 ? key : fail('ENCODING_KEY', 'a text of 32 characters')
}

function readMailKey({ MAIL_KEY: key = '' }: NodeJS.ProcessEnv): string {
  return !key || key.length >= 32 ? key : fail('MAIL_KEY', 'a text of at least 32 characters')
}

function readRecord(env: NodeJS.ProcessEnv, name: string): Record<string, unknown> {
  try {
    return { ...(JSON.parse(env[name] || '{}') as Record<string, unknown>) }
  } catch {
    return fail(name, 'a JSON record, such as {"name": "value"}')
  }
}
