/*
 * Compares operation addresses with literal text for both editions, through operationAddress.
 * Sign-on and file addresses, which skip the operation table, have a test of their own.
 */
import { expect, test } from 'vitest'
import { fileAddress, operationAddress, signOnAddress, type Edition } from './addresses'

// The prefix "mail" gains its slash in core, and framework ignores the prefix altogether. In "L&1"
// the "&" must become "%26", or it would end the value there, while "订单/1" stays letter for
// letter.
test.each<[Edition, string, Record<string, unknown>, string, string, string | undefined]>([
  ['framework', 'sysrun_date', {}, '', 'sysplat/dataget/data.ashx?type=sysrun_date&typeid=', 'get'],
  ['core', 'sysrun_date', {}, '', 'plat/sysrun_date?type=sysrun_date&typeid=', 'get'],
  ['framework', 'sysrun_savevodata', {}, '', 'sysplat/dataget/data.ashx?type=sysrun_savevodata', 'post'],
  ['framework', 'design_datamodel', {}, '', 'sysplat/dataget/data.ashx?type=sysdesign_datamodel', 'get'],
  ['core', 'sendmail', {}, 'mail', 'mail/sendmail?type=sendmail&typeid=', 'post'],
  ['framework', 'sendmail', {}, 'mail/', 'sysplat/dataget/data.ashx?type=sendmail&typeid=', 'post'],
  ['core', 'sysrun_savemddata', {}, '', 'plat/sysrun_savemddata', undefined],
  ['framework', 'SendWxMessage', {}, '', 'sysplat/dataget/data.ashx', undefined],
  [
    'core',
    'sysrun_getvolistdata',
    { typeid: '订单/1', listkey: 'L&1' },
    '',
    'plat/sysrun_getvolistdata?type=listdata&typeid=订单/1&listkey=L%261',
    'post',
  ],
])('%s: %s', (edition, name, params, prefix, url, method) => {
  // A name outside the table, such as SendWxMessage, gets the bare path: no method, and its
  // parameters add no query.
  expect(operationAddress(edition, name, params, prefix)).toEqual(method ? { url, method } : { url })
})

test('addresses outside the operation table', () => {
  expect(signOnAddress('framework')).toBe('sysplat/dataget/data.ashx?type=sysrun_applogin')
  expect(fileAddress('core', 'userdefexportdown', 'fname=a')).toBe('plat/userdefexportdown?fname=a')
})
