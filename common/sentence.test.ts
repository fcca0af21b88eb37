/*
 * Puts sentences together in Chinese and in English after a trip through JSON, and checks that
 * values which are no sentence become plain text.
 */
import { expect, test } from 'vitest'
import { readWords, say, typed, type Words } from './sentence'

/**
 * A translation may turn the places round: here {1} comes before {0}, so parts are found by index,
 * not by order.
 */
const english: Record<string, string> = {
  '“{0}”不能为空': '"{0}" is required',
  '{0}没有{1}的权限': 'No right to {1}: {0}',
  '{0}；{1}': '{0}; {1}',
  '、': ', ',
  客户: 'Customer',
  删除: 'delete',
}
const translate = (text: string) => english[text] ?? text

test.each<[what: string, sentence: Words, chinese: string, english: string]>([
  ['names are translated, too', say`“${'客户'}”不能为空`, '“客户”不能为空', '"Customer" is required'],
  [
    'several names stand in a row, each language has its order',
    say`${['客户', 'Ana']}没有${'删除'}的权限`,
    '客户、Ana没有删除的权限',
    'No right to delete: Customer, Ana',
  ],
  [
    'a sentence stands in another one',
    say`${say`“${'客户'}”不能为空`}；${5}`,
    '“客户”不能为空；5',
    '"Customer" is required; 5',
  ],
  [
    'what was typed is no place for a part',
    say`“${'{0}{1}$&'}”不能为空`,
    '“{0}{1}$&”不能为空',
    '"{0}{1}$&" is required',
  ],
  [
    'what was typed stays as it is',
    say`${[typed('客户'), '客户']}没有${'删除'}的权限`,
    '客户、客户没有删除的权限',
    'No right to delete: 客户, Customer',
  ],
  ['a finished text has no parts', '客户', '客户', 'Customer'],
])('%s', (_, words, inChinese, inEnglish) => {
  // JSON leaves plain records without a class, so nested sentences and typed marks must be
  // recognised by their fields.
  const received = readWords(JSON.parse(JSON.stringify(words)))
  expect(String(received)).toBe(inChinese)
  // Even a finished text is wrapped as a part here; the outer {0} has no translation and stays,
  // while the part gets its own.
  expect(say`${received}`.in(translate)).toBe(inEnglish)
})

// The last two have one field of the right kind at most; both are needed, else String makes the
// text.
test.each([null, 7, ['a'], { text: 1, parts: [] }, { text: 'a', parts: 'b' }])(
  '%j is no sentence',
  (sent) => {
    expect(readWords(sent)).toBe(String(sent ?? ''))
  },
)
