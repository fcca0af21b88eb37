/*
 * Checks the reader and the printer of conditions against each other. Texts are read into trees
 * and compared with expected ones, trees are printed and read again, and unreadable texts have to
 * fail at a stated place. Round trips compare trees rather than texts, since the same tree can be
 * written with other brackets.
 */
import { expect, it } from 'vitest'
import type { Fault } from '../fault'
import type { Sentence } from '../sentence'
import { parseCondition, type Condition } from './parse'
import { printCondition, printField, printName } from './print'

const is = (field: string, value: string): Condition => ({ kind: 'compare', field, comparison: '=', value })

it.each<[string, Condition | undefined]>([
  ['', undefined],
  [` AND m.ccity = N'O''Hare' `, is('ccity', "O'Hare")],
  [
    `{iprice} >=-1.5 and cname like '%纸%' or not (a <> 1)`,
    {
      kind: 'or',
      parts: [
        {
          kind: 'and',
          parts: [
            { kind: 'compare', field: 'iprice', comparison: '>=', value: '-1.5' },
            { kind: 'compare', field: 'cname', comparison: 'like', value: '%纸%' },
          ],
        },
        { kind: 'not', part: { kind: 'compare', field: 'a', comparison: '!=', value: '1' } },
      ],
    },
  ],
  [
    `ddate between '2026/01/01' and '2026/01/31' and c = '1'`,
    {
      kind: 'and',
      parts: [{ kind: 'between', field: 'ddate', from: '2026/01/01', to: '2026/01/31' }, is('c', '1')],
    },
  ],
  [
    `( or a not in (1, 'b') and b is not null)`,
    {
      kind: 'and',
      parts: [
        { kind: 'not', part: { kind: 'in', field: 'a', values: ['1', 'b'] } },
        { kind: 'not', part: { kind: 'null', field: 'b' } },
      ],
    },
  ],
  ['false', { kind: 'nothing' }],
  [`false = '1'`, is('false', '1')],
])('reads %s', (text, condition) => {
  expect(parseCondition(text)).toEqual(condition)
})

it('prints fields that are called like its own words so that they can be read', () => {
  // The words in braces are fields, the same words without them are operators. Printing adds
  // brackets around the `and` part, which reading drops again.
  const text = "{in} in ('1', '2') and not ({Like} is null) or {between} between '1' and '2'"
  const condition = parseCondition(text)
  expect(condition && parseCondition(printCondition(condition))).toEqual(condition)
})

// Places are counted from 1. `(a = 1` has six characters, so the missing bracket is reported at 7,
// just behind the text. The reason goes into a regular expression, hence the escaped bracket.
it.each([
  [`a = 'x`, 5, '引号没有结束'],
  [`a = 1; drop table people`, 6, '无法识别的字符'],
  [`a = 1) or (b = 1`, 6, 'and 或 or'],
  [`(a = 1`, 7, '缺少 \\)'],
  [`a = b`, 5, '带引号的值'],
  [`a`, 2, '比较方式'],
  [`and`, 4, '字段名'],
  [`lower(a) = '1'`, 6, '比较方式'],
  ['('.repeat(5000), 101, '括号太多'],
])('says what is wrong with %s', (text, place, reason) => {
  expect(() => parseCondition(text)).toThrow(new RegExp(`第 ${place} 个字符.*${reason}`))
})

it('quotes what is wrong as it was typed, in every language', () => {
  try {
    parseCondition('m.cwhat = 通过')
    expect.unreachable()
  } catch (error) {
    const { reason } = error as Fault
    expect((reason as Sentence).in((text) => text.replace(/^通过$/, 'Approved'))).toContain('“通过”')
  }
})

it.each(['cname', 'in', 'NULL', 'or', '客户 名', '1st'])('reads the field %s as it is written', (field) => {
  // The quote in the value has to be doubled when printed and made single again when read.
  const condition = is(field, "a'b")
  expect(parseCondition(printCondition(condition))).toEqual(condition)
  // The leading `and` is dropped by the reader, so each way of writing the name must give the bare
  // comparison.
  for (const name of [printName(field), printField(field, true), printField(field, false)])
    expect(parseCondition(`and ${name} = 'x'`)).toEqual(is(field, 'x'))
})
