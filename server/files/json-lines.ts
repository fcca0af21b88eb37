import { Readable } from 'node:stream'
import { yieldToOthers } from '../core/pace'

/** Values as one JSON text a line: however many there are, they are written and read a few at a time. */
export function toJsonLines(values: Iterable<unknown> | AsyncIterable<unknown>): Readable {
  async function* pieces() {
    let text = ''
    for await (const value of values) {
      text += `${JSON.stringify(value)}\n`
      if (text.length < 50_000) continue
      yield text
      text = ''
    }
    yield text
  }
  return Readable.from(pieces())
}

export async function* fromJsonLines<Value>(input: Readable): AsyncGenerator<Value> {
  // Not `readline`: it ends lines at characters that JSON leaves as they are.
  let begun = ''
  for await (const piece of input.setEncoding('utf8') as AsyncIterable<string>) {
    const lines = piece.split('\n')
    lines[0] = begun + (lines[0] ?? '')
    begun = lines.pop() ?? ''
    for (const line of lines) yield JSON.parse(line) as Value
    await yieldToOthers()
  }
}
