import { expect, test } from 'vitest'
import { getFileType } from './files'
import { commonRules } from './rules'
import * as text from './text'

test('values and texts', () => {
  expect([undefined, ' a ', 5].map(text.getStr)).toEqual(['', 'a', 5])
  expect([undefined, '', 0].map((value) => text.isnull(value, 1))).toEqual([1, 1, 0])
  expect([null, '', 0].map((value) => text.isnull1(value, 1))).toEqual([1, '', 0])
  expect(text.replaceAll('a1b22', '\\d+', '-')).toBe('a-b-')
  expect(text.replaceAll('a', 'a')).toBe('')
  expect(text.stringFormat('共{VALUE}条, {value}', '$&')).toBe('共$&条, $&')
  expect(text.stringFormat('共{VALUE}条', undefined)).toBe('共条')
  expect([...new Uint8Array(text.s2ab('PK\u0003\u01ff'))]).toEqual([80, 75, 3, 255])
})

test('every text has the operations of scripts, and loops do not see them', () => {
  text.installTextOperations()
  expect('A12'.startWith('[A-Z]\\d')).toBe(true)
  expect('a.b'.endWith('.b')).toBe(true)
  expect('abcdef'.remove(1, 2)).toBe('adef')
  const seen = []
  for (const key in Object('')) seen.push(key)
  expect(seen).toEqual([])
})

test.each([
  ['a.PDF', 'pdf'],
  ['a.b.jpeg', 'image'],
  ['x.pptx', 'other'],
  ['readme', 'other'],
  ['png', 'image'],
  ['', false],
])('the file "%s" is of the kind %s', (name, kind) => {
  expect(getFileType(name)).toBe(kind)
})

test('each caller gets patterns of its own, which the browser can read', () => {
  const [email, ...others] = commonRules()
  expect(new RegExp(email?.code ?? '').test('li.na@example.com')).toBe(true)
  expect(others.every(({ code }) => new RegExp(code))).toBe(true)
  expect(commonRules()[0]).not.toBe(email)
})
