/*
 * Runs `jsonInPieces` over a long text, many rows and undefined members, then parses the joined
 * pieces.
 */
import { expect, it } from 'vitest'
import { jsonInPieces } from './json-reply'

it('writes a long reply in pieces that read as the whole', async () => {
  const rows = Array.from({ length: 20_000 }, (_, id) => ({ id, name: `"${id}"`, none: null }))
  // The leading "a" shifts the text so that the cut at character 524288 splits an emoji.
  const whole = {
    left: undefined,
    result: [{ text: `a${'😀\n'.repeat(400_000)}` }, undefined, rows],
    'a"': {},
  }
  const pieces = await jsonInPieces(whole)
  expect(Math.max(...pieces.map(({ length }) => length))).toBeLessThan(1_000_000)
  expect(JSON.stringify(JSON.parse(Buffer.concat(pieces).toString())) === JSON.stringify(whole)).toBe(true)
})
