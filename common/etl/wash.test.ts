/*
 * Checks which fields `washfields` returns, in which order and with which `sortno`, after a node's
 * rules have run one after another.
 */
import { expect, it } from 'vitest'
import type { WashRule, WashSettings } from './process'
import { washfields } from './wash'

const named = (...names: string[]) =>
  names.map((fieldname, place) => ({ fieldname, fieldtitle: '', sortno: 10 * (place + 1) }))
/**
 * The equal `sortno` values do no harm, as rules run in array order.
 */
const rules = (...data: WashRule[]) => data.map((rule) => ({ rulename: '', sortno: 10, data: rule }))
const split: WashRule = { name: 'coltocols_split', newcols: named('b', 'c', '') }

// In the last case two fields enter, so `d` gets 10 * (2 + 1) = 30. Then `a` goes, the unknown `x`
// is ignored, the unnamed comparison adds nothing, and md5 changes only a type.
it.each<[string, WashSettings, string]>([
  ['no list of rules', { fieldsori: named('a') }, ''],
  ['no rules', { washitems: [], fieldsori: named('a', 'b'), fields1: named('b') }, 'a10 b10'],
  ['new columns, each once', { washitems: rules(split, split), fieldsori: named('a', 'b') }, 'a10 b20 c10'],
  ['no fields that enter', { washitems: rules(split) }, 'b10 c10'],
  [
    'rules that build on each other',
    {
      washitems: rules(
        { name: 'colscombine', fieldname: 'd' },
        { name: 'coldelete', cols: named('a', 'x') },
        { name: 'colcompare', newfieldname: 'same' },
        { name: 'colcompare', newfieldname: '' },
        { name: 'md5', cols: named('b') },
      ),
      fieldsori: named('a', 'b'),
    },
    'b20 d30 same10',
  ],
])('fields after %s', (_name, settings, fields) => {
  const found = washfields(settings).map(({ fieldname, sortno }) => `${fieldname}${sortno}`)
  expect(found.join(' ')).toBe(fields)
})
