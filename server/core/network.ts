import { isIPv6 } from 'node:net'

/**
 * Whom an address belongs to: a household has up to 256 IPv6 networks from its provider, and each of its computers gives
 * itself as many addresses there as it likes.
 */
export function networkOf(ip: string): string {
  if (!isIPv6(ip) || ip.includes('.')) return ip
  const [before = [], behind = []] = ip.split('::').map((part) => part.split(':').filter(Boolean))
  const zeros = Array<string>(8 - before.length - behind.length).fill('0')
  const groups = [...before, ...zeros, ...behind].map((group) => group.padStart(4, '0'))
  return groups.join('').slice(0, 14)
}
