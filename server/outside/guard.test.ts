/*
 * Checks which addresses count as inner, which hosts a list opens for web or mail, and that a name
 * is judged by the address it resolves to. Names are looked up by a resolver passed in, so no test
 * depends on a real entry in DNS.
 */
import { expect, it } from 'vitest'
import { isInner, isListed, permittedAddress, targetOf } from './guard'

it.each([
  ...'127.0.0.1 127.8.8.8 0.0.0.0 10.1.2.3 172.16.0.1 172.31.255.255 192.168.1.1 169.254.169.254'.split(' '),
  ...'224.0.0.1 255.255.255.255 :: ::1 fe80::1 fe80::1%eth0 fd00::1 ff02::1 ::ffff:127.0.0.1'.split(' '),
  ...'::ffff:a00:1 64:ff9b::192.168.0.1 nonsense'.split(' '),
])('takes %s for an inner address', (address) => {
  expect(isInner(address)).toBe(true)
})

it.each('8.8.8.8 172.32.0.1 2606:4700::1111 ::ffff:8.8.8.8 64:ff9b::8.8.8.8'.split(' '))(
  'takes %s for an outside address',
  (address) => {
    expect(isInner(address)).toBe(false)
  },
)

it.each([
  ['http://reports.local/x', true],
  ['https://reports.local/x', true],
  ['http://reports.local:81/x', false],
  ['http://10.0.0.5:9000/', true],
  ['http://10.0.0.5/', false],
  ['http://[::1]:9000/', true],
  ['https://secure.local/', true],
  ['http://secure.local/', false],
  ['http://mail.local:993/', false],
])('tells whether %s is listed: %s', (url, expected) => {
  // An entry without a port opens 80 and 443, one with a port just that port. Port 993 stays
  // closed to web requests even when listed.
  const hosts = ['reports.local', '10.0.0.5:9000', '[::1]:9000', 'secure.local:443', 'mail.local:993']
  expect(isListed(targetOf(new URL(url)), hosts)).toBe(expected)
})

it.each([
  ['reports.local', 993, true],
  ['reports.local', 80, false],
  ['mail.local', 993, true],
  ['mail.local', 465, false],
  ['odd.local', 2525, true],
])('lets mail go to %s at %i: %s', (hostname, port, expected) => {
  const hosts = ['reports.local', 'mail.local:993', 'odd.local:2525']
  expect(isListed({ hostname, port, use: 'mail' }, hosts)).toBe(expected)
})

it('looks through names and unusual spellings', async () => {
  const resolve = () => Promise.resolve([{ address: '192.168.1.9', family: 4 }])
  await expect(permittedAddress(new URL('http://harmless.example/'), [], resolve)).rejects.toThrow('内部地址')
  for (const url of ['http://2130706433/', 'http://0x7f.1/', 'http://[::ffff:127.0.0.1]/']) {
    await expect(permittedAddress(new URL(url), [])).rejects.toThrow('内部地址')
  }
  // The scheme is tested before the look-up, so the message speaks of http and not of an inner
  // address.
  await expect(permittedAddress(new URL('ftp://harmless.example/'), [], resolve)).rejects.toThrow('http')
})
