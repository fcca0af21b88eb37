// @vitest-environment happy-dom
import '@/lib/test-page'
import { expect, test } from 'vitest'
import type { Tile } from '@common/wire/frame'
import { encode } from '@/lib/encoding'
import { functionDialog, iconAddress, routeOf, tileAddress } from './tiles'

const baseUrl = 'http://server/'
const tile = (parts: Partial<Tile>): Tile => ({ id: '1', text: '订单', ...parts })

// A row without a third value expects the same address on both editions, since only undefined
// takes the default. An empty string stays as it is: the older list and voucher pages have no
// address on core.
test.each<[tile: Partial<Tile>, onFramework: string, onCore?: string]>([
  [{ url: '/zolva/go.htm#/show?formid=a' }, 'http://server/zolva/go.htm#/show?formid=a&agentid=7'],
  [{ url: '/me/profile.html' }, 'http://server/me/profile.html?agentid=7'],
  [{ url: 'HTTPS://other/a' }, 'HTTPS://other/a?agentid=7'],
  [{ funtype: 'list', funcode: 'L1' }, 'http://server/touch/list.aspx?listcode=L1&agentid=7', ''],
  [{ funtype: 'voucher', funcode: 'V1' }, 'http://server/touch/voucher.aspx?vo=V1&agentid=7', ''],
  [{ funtype: 'other', funcode: 'X' }, ''],
])('%o leads to %s', (parts, onFramework, onCore = onFramework) => {
  expect(tileAddress(tile(parts), '7', { baseUrl, edition: 'framework' })).toBe(onFramework)
  expect(tileAddress(tile(parts), '7', { baseUrl, edition: 'core' })).toBe(onCore)
})

test('icons lie below the server in lower case', () => {
  // The path is lowered as a whole and its first character cut, so "/Img/Menu/A.PNG" joins the
  // server as "img/menu/a.png".
  expect(iconAddress(tile({ imgurl: '/Img/Menu/A.PNG' }), baseUrl)).toBe('http://server/img/menu/a.png')
  expect(iconAddress(tile({ imgurl: 'http://other/a.png' }), baseUrl)).toBe('http://other/a.png')
})

test('the phone app gets the form of a route with its parameters, or the page itself', () => {
  const address = 'http://server/zolva/go.htm#/pshow?formid=a'
  expect(routeOf(address, { baseUrl })).toBe('/pshow?formid=a')
  expect(routeOf(address, { baseUrl: 'http://other/' })).toBeUndefined()
  // The packed parameters carry a type too, so that the test shows which one wins: the plain
  // "open" of the query.
  const sys_para = encode(JSON.stringify({ key: '5', type: 'packed' }))
  const query = { formid: 'a', type: 'open', sys_para }
  expect(functionDialog('订单', address, { path: '/pshow', query })).toMatchObject({
    id: 'fun',
    name: 'a',
    type: 'portal',
    reload: true,
    formpara: { key: '5', type: 'open' },
  })
  // Without a formid there is no form to name, so the dialog takes the whole address as its
  // source.
  expect(functionDialog('密码', address, { path: '/pwd', query: {} })).toMatchObject({ src: address })
})
