/*
 * Checks that long JSON is parsed in bounded pieces, with the same result and the same strictness
 * as short JSON.
 */
import { expect, it, vi } from 'vitest'
import { parseLongJson, shortText } from './long-json'

it('lets others go on while it reads a text of escaped letters', async () => {
  const parse = vi.fn((text: string): unknown => JSON.parse(text))
  for (const letters of ['\\\\', '\\u4e00', 'c:\\\\'])
    await parseLongJson(`"${letters.repeat(shortText)}"`, parse)
  // A piece exceeds the limit by its two quotes and the rest of an escape, at most five
  // characters.
  expect(Math.max(...parse.mock.calls.map(([text]) => text.length))).toBeLessThan(shortText + 10)
})

it.each(['a', 'é"\\\n\u0001', '\\\\\\\\"', '😀x'])(
  'reads a long text as a short one: %j',
  async (letters) => {
    const text = letters.repeat(shortText)
    const sent = JSON.stringify({ a: [text, 1], b: text }).replaceAll('é', '\\u00e9')
    expect((await parseLongJson(sent)) as object).toEqual({ a: [text, 1], b: text })
    // Each still ends with a brace, so the fault in the string must be found later.
    for (const wrong of [
      `${sent.slice(0, -2)}}`,
      `${sent.slice(0, -2)}\\"}`,
      sent.replace('"b":"', '"b":"""'),
    ])
      await expect(parseLongJson(wrong)).rejects.toThrow(SyntaxError)
  },
)
