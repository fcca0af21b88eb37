/*
 * Checks which names `pageHosts` offers for a listening address, on a made-up machine instead of
 * the real interfaces.
 */
import type { NetworkInterfaceInfo } from 'node:os'
import { expect, test } from 'vitest'
import { pageHosts } from './page-hosts'

const at = (address: string, internal = false) =>
  ({ address, internal, family: address.includes(':') ? 'IPv6' : 'IPv4' }) as NetworkInterfaceInfo

const machine = {
  lo: [at('127.0.0.1', true), at('::1', true)],
  eth0: [at('192.168.1.7'), at('fe80::1')],
  wlan0: [at('169.254.3.4'), at('10.0.0.5')],
  docker0: [at('172.17.0.1')],
  'br-3f2a': [at('172.18.0.1')],
}

test.each([
  ['0.0.0.0', ['localhost', '192.168.1.7', '10.0.0.5']],
  ['::', ['localhost', '192.168.1.7', '10.0.0.5']],
  ['127.0.0.1', ['localhost']],
  ['192.168.1.7', ['192.168.1.7']],
  ['fd00::2', ['[fd00::2]']],
])('a server that listens at %s is opened at %j', (host, hosts) => {
  expect(pageHosts(host, machine)).toEqual(hosts)
})
