/*
 * Mends the installed package's real bundle, so an upgrade that alters the patched code fails
 * here.
 */
import { readFileSync } from 'node:fs'
import { expect, test } from 'vitest'
import { mended } from './drawing-kit'

test('the installed kit is mended, and another one is told', () => {
  const code = readFileSync('node_modules/@kjgl77/datav-vue3/dist/datav-vue3.es.js', 'utf8')
  const found = mended(code)
  expect(found).not.toContain('"resize"')
  expect(found).toContain('.scale(devicePixelRatio, devicePixelRatio)')
  // Mended code no longer matches, so a second pass throws.
  expect(() => mended(found)).toThrow('another one')
})
