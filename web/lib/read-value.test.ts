// @vitest-environment happy-dom
import { expect, onTestFinished, test } from 'vitest'
import { readPicked, readValue, type ValueForm } from './read-value'
import { store } from './store'

const choices = [
  { value: 'r', label: '红' },
  { value: 'g', label: '绿' },
]

const yesNo = (yes: string, no: string) => [
  { value: 1, label: yes },
  { value: 0, label: no },
]

// 2024-05-19 is a Sunday, so its week begins on Monday, 2024/05/13. Month and year go back to
// their first day. The marks give 1 and 0 whatever the labels say, and "on" finds "On" despite its
// case.
test.each<[string, ValueForm, unknown]>([
  ['2024-05-17', { kind: 'date' }, '2024/05/17'],
  ['2024-05-17', { kind: 'month' }, '2024/05/01'],
  ['2024-05-17', { kind: 'year' }, '2024/01/01'],
  ['2024-05-19', { kind: 'week' }, '2024/05/13'],
  ['红，绿', { kind: 'choice', choices, takesOthers: true }, 'r,g'],
  ['✓', { kind: 'choice', choices: yesNo('是', '否') }, 1],
  ['×', { kind: 'choice', choices: yesNo('On', 'Off') }, 0],
  ['on', { kind: 'choice', choices: yesNo('On', 'Off') }, 1],
])('%s is kept by %j as %s', (entered, form, expected) => {
  expect(readValue(entered, form)).toEqual({ value: expected })
})

// What the pattern hides is kept from the old value: 2024-05-18 under YYYY-MM-DD keeps 09:30.
// Where the pattern shows the time, leaving it out means 00:00. A time that is typed counts even
// if the pattern hides it.
test.each([
  ['10:30', 'YYYY-MM-DD HH:mm', '2024/05/17 10:30:00'],
  ['2024-05-18', 'YYYY-MM-DD', '2024/05/18 09:30:00'],
  ['2024-05-18 8:00', 'YYYY-MM-DD', '2024/05/18 08:00:00'],
  ['2024-05-18', 'YYYY-MM-DD HH:mm', '2024/05/18 00:00:00'],
  ['12-31', 'MM-DD', '2024/12/31 09:30:00'],
  ['18', 'DD', '2024/05/18 09:30:00'],
])('whoever corrects a moment by %s where %s is shown keeps the rest of it', (text, pattern, value) => {
  expect(readValue(text, { kind: 'datetime', pattern }, '2024/05/17 09:30:00')).toEqual({ value })
})

test('a time alone is no day', () => {
  expect(readValue('10:30', { kind: 'date' })).toEqual({ value: '', fault: 'unread' })
})

test('a mark is no code of other choices', () => {
  // The third choice makes this more than a pair of yes and no, so the mark no longer stands for
  // 1.
  const levels = [...yesNo('High', 'Low'), { value: 2, label: 'None' }]
  expect(readValue('√', { kind: 'choice', choices: levels })).toEqual({ value: '', fault: 'unknown' })
})

test('tags that were typed at once are several, without the blanks between them', () => {
  // "a b" is already in the old value and keeps its blank, while "red, green" is new and is split
  // at the comma.
  expect(readPicked(['a b', 'red, green'], 'a b', { kind: 'text' })).toEqual({ value: 'a b,red,green' })
})

test('a choice keeps its comma and the blank behind it, picked or pasted among others', () => {
  const value = 'Acme, Inc.'
  const form: ValueForm = { kind: 'choice', isSeveral: true, choices: [...choices, { value, label: value }] }
  expect(readPicked(['r', value], 'r', form)).toEqual({ value: 'r,Acme, Inc.' })
  for (const text of ['r、Acme, Inc.', 'r, Acme, Inc.', 'r;Acme, Inc. ,'])
    expect(readValue(text, form)).toEqual({ value: 'r,Acme, Inc.' })
  // "Acme, Incas" shares only its beginning with the choice, so it falls apart into two entries of
  // its own.
  expect(readValue('Acme, Inc., Acme, Incas', { ...form, takesOthers: true }).value).toBe(
    'Acme, Inc.,Acme,Incas',
  )
})

test('a short date begins with its year in Chinese, and may be two dates elsewhere', () => {
  // Registered first, so that the language is put back even when an expectation below fails.
  onTestFinished(() => store.set('zolva_lang', ''))
  const read = (text = '26-12-30') => readValue(text, { kind: 'date' }).value
  expect(read()).toBe('2026/12/30')
  // Nobody orders for 2005.
  expect(['5/1/27', '05/01/27'].map(read)).toEqual(['', ''])
  store.set('zolva_lang', 'clang1')
  expect(read()).toBe('')
})
