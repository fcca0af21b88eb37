/*
 * Pins the GB2312 table, the Base64 functions built on it and the reader of hexadecimal bytes to
 * fixed values, mostly at the edges of what they accept.
 */
import { expect, test } from 'vitest'
import { decode64gb2312, encode64gb2312 } from '.'
import { string2HexArrayBuffer } from './hex-bytes'
import { gb2312 } from './table'

test('the table is that of the standard', () => {
  const { codes, characters } = gb2312()
  expect([codes.size, characters.size]).toEqual([7445, 7445])
  // 0xb0a1 and 0xf7fe are the first and last codes that the table's loops reach from row 0xb0 on.
  expect([...'·啊齄ㄩ─'].map((character) => codes.get(character.charCodeAt(0))?.toString(16))).toEqual([
    'a1a4',
    'b0a1',
    'f7fe',
    'a8e9',
    'a9a4',
  ])
})

test.each([
  ['', ''],
  ['abc', 'YWJj'],
  ['中', '1tA='],
  ['é', 'qKY='],
  ['入库单 1\r\n', 'yOu/4rWlIDENCg=='],
])('%j is written and read', (text, base64) => {
  expect(encode64gb2312(text)).toBe(base64)
  expect(decode64gb2312(base64)).toBe(text)
})

// € is 0x20AC and takes two bytes, ç is 0xE7 and takes one. Read back, that single high byte lacks
// its second half and becomes 0.
test('characters that the set lacks are written as their number', () => {
  expect(['€', 'ç', '😀'].map(encode64gb2312)).toEqual(['IKw=', '5w==', '2D3eAA=='])
  expect(decode64gb2312('5w==')).toBe('\0')
})

test('filled groups may stand anywhere', () => {
  expect(decode64gb2312('YQ==1tA=YWJj')).toBe('a中abc')
})

test.each(['abc', 'YW*j', '=AAA', 'A=AA'])('%s is no Base64', (text) => {
  expect(decode64gb2312(text)).toBe('')
})

test.each([
  ['1B 40 0A', [0x1b, 0x40, 0x0a]],
  [' 1B   40 ', [0x1b, 0x40]],
  ['123 zz', [0x23, 0]],
  ['', []],
])('the bytes %j', (text, bytes) => {
  expect([...new Uint8Array(string2HexArrayBuffer(text))]).toEqual(bytes)
})
