/*
 * Runs addressesIn over a table of entries and the addresses expected of them.
 */
import { expect, it } from 'vitest'
import { addressesIn } from './recipients'

it('finds addresses as their entries mean them', () => {
  const cases: [string, string[]][] = [
    ['a@b.cn,安 <an@firma.cn>', ['a@b.cn', 'an@firma.cn']],
    ['"old@firma.cn" <new@firma.cn>', ['new@firma.cn']],
    ['a@b.cn c@d.cn', ['a@b.cn', 'c@d.cn']],
    ['a@b.cn\u200b', ['a@b.cn']],
    ['a@b@c,d@e.cn f@g@h', []],
    ['a@b.cn <安>', []],
    ['a<b@firma.cn', []],
    ['ａ＠ｂ．cn.', ['a@b.cn']],
    [`${'a'.repeat(250)}@b.cn`, []],
    // Took half a minute once.
    ['a'.repeat(200_000), []],
  ]
  for (const [entries, addresses] of cases)
    expect([entries, addressesIn(entries)]).toEqual([entries, addresses])
})
