/*
 * Checks how a query string becomes a file address and a download permission: here only dl=0
 * forbids the copy, and a javascript: address comes back empty.
 */
import { expect, it } from 'vitest'
import { readRequest } from './request'

it.each([
  ['?dl=&file=%2Ffiles%2Fa%20b.pdf', { file: '/files/a b.pdf', mayDownload: true }],
  [
    '?dl=0&file=https%3A%2F%2Ferp.example.com%2Fa.pdf%3Fid%3D1%26x%3D2',
    { file: 'https://erp.example.com/a.pdf?id=1&x=2', mayDownload: false },
  ],
  ['?file=javascript:alert(1)', { file: '', mayDownload: true }],
  ['', { file: '', mayDownload: true }],
])('reads %s', (query, wanted) => {
  expect(readRequest(query)).toEqual(wanted)
})
