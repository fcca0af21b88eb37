/*
 * Checks `itemAddress` against a table of kinds, with and without a form id and with `isCore` on
 * and off. Whole addresses are compared, so the order of the parameters counts too.
 */
import { expect, test } from 'vitest'
import { itemAddress } from './item-address'
import type { WorkItem } from '@common/wire/phone'
import type { WorkKind } from './work-lists'

/**
 * The node id has a space and an ampersand to show the encoding: unencoded, the "&" in "n 2&x"
 * would begin another parameter.
 */
const form = { cformid: 'f1', cvoucherid: '7', cvoucherno: 'order', cnodeid: 'n 2&x', cversion: '3' }
const older = { ...form, cformid: '' }
const formPage = 'zolva/go.htm#/show?formid=f1&key=7&voucherno=order'
const olderPage = 'touch/voucher.aspx?link=1&reload=1&vo=order&keyid=7'

test.each<[WorkKind, Partial<WorkItem>, boolean, string | undefined]>([
  ['db', { ...form, cverytype: 'work' }, true, `${formPage}&type=2&node=n%202%26x`],
  ['db', { ...form, cverytype: 'sp' }, false, `${formPage}&type=1&node=n%202%26x`],
  ['tz', { ...form, ctype: 'zf' }, true, `${formPage}&type=zf&node=n%202%26x`],
  ['tz', form, true, `${formPage}&type=0&node=n%202%26x`],
  ['yb', form, true, formPage],
  ['db', older, false, `${olderPage}&sp=1&version=3&nodeid=n%202%26x`],
  ['tz', older, false, olderPage],
  ['sq', older, true, undefined],
])('an item of "%s" opens its page', (kind, item, isCore, address) => {
  expect(itemAddress(kind, item as WorkItem, isCore)).toBe(address)
})
