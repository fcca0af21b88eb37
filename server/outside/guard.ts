import { lookup } from 'node:dns/promises'
import { BlockList, isIP } from 'node:net'
import { say } from '../../common/sentence'
import { refuse } from '../core/operation'

export interface ResolvedAddress {
  address: string
  family: number
}

export type Resolve = (hostname: string) => Promise<ResolvedAddress[]>

const innerRanges4: [string, number][] = [
  ['0.0.0.0', 8], // unspecified
  ['10.0.0.0', 8],
  ['100.64.0.0', 10], // shared by a provider's customers
  ['127.0.0.0', 8],
  ['169.254.0.0', 16], // link-local, where clouds keep their machines' secrets
  ['172.16.0.0', 12],
  ['192.168.0.0', 16],
  ['224.0.0.0', 4], // multicast
  ['240.0.0.0', 4], // reserved and broadcast
]

const innerRanges6: [string, number][] = [
  ['::', 127], // unspecified and loopback
  ['fc00::', 7],
  ['fe80::', 10],
  ['fec0::', 10],
  ['ff00::', 8],
]

const inner = new BlockList()
for (const [net, prefix] of innerRanges4) {
  inner.addSubnet(net, prefix, 'ipv4')
  // The same targets behind IPv6 names: mapped, and translated by a gateway.
  inner.addSubnet(`::ffff:${net}`, 96 + prefix, 'ipv6')
  inner.addSubnet(`64:ff9b::${net}`, 96 + prefix, 'ipv6')
}
for (const [net, prefix] of innerRanges6) inner.addSubnet(net, prefix, 'ipv6')

export function isInner(address: string): boolean {
  const family = isIP(address.replace(/%.*/, ''))
  return family === 0 || inner.check(address.replace(/%.*/, ''), family === 4 ? 'ipv4' : 'ipv6')
}

/** What a host is open for when it is listed without a port. */
const usualPorts = { web: [80, 443], mail: [25, 143, 465, 587, 993] }

interface Target {
  hostname: string
  port: number
  use: keyof typeof usualPorts
}

export const targetOf = ({ protocol, hostname, port }: URL): Target => ({
  hostname,
  port: Number(port) || (protocol === 'https:' ? 443 : 80),
  use: 'web',
})

/** `hosts` lists inner addresses that may be asked all the same, with or without a port. */
export function isListed({ hostname, port, use }: Target, hosts: string[]): boolean {
  // A mail server would take the lines of a web request for commands.
  if (use === 'web' && usualPorts.mail.includes(port)) return false
  const listed = usualPorts[use].includes(port) ? [hostname, `${hostname}:${port}`] : [`${hostname}:${port}`]
  return hosts.some((host) => listed.includes(host.toLowerCase()))
}

const systemResolve: Resolve = (hostname) => lookup(hostname, { all: true, verbatim: false })

/** The address to connect to. The connection must use this very address: a second look-up may tell another. */
export async function permittedAddress(
  url: URL,
  hosts: string[],
  resolve?: Resolve,
): Promise<ResolvedAddress> {
  if (url.protocol !== 'http:' && url.protocol !== 'https:') return refuse('只支持 http 和 https 地址')
  return permittedHost(targetOf(url), hosts, resolve)
}

/** The same for connections that no address describes. */
export async function permittedHost(
  target: Target,
  hosts: string[],
  resolve: Resolve = systemResolve,
): Promise<ResolvedAddress> {
  const hostname = target.hostname.replace(/^\[|\]$/g, '')
  const found = await resolve(hostname).catch(() => refuse(say`找不到主机 ${hostname}`))
  const permitted = isListed(target, hosts) ? found[0] : found.find(({ address }) => !isInner(address))
  return permitted ?? refuse(say`不允许访问内部地址 ${target.hostname}:${target.port}`)
}
