import { expect, test } from 'vitest'
import { fieldOf } from '@common/fields/field'
import { readValue } from '@/lib/read-value'
import { shownDate } from './cell-value'

test.each([
  ['month', '2026-05', '2026/05/01'],
  ['year', '2026', '2026/01/01'],
  ['date', '2026-05-17', '2026/05/17'],
])(
  'a column that picks by the %s shows %s for its value, and stores %s for that text',
  (viewtype, text, stored) => {
    const form = fieldOf({ edittype: 'date', options: { options: { viewtype } } }).dateForm
    expect(form && shownDate('2026/05/17', form.pattern)).toBe(text)
    expect(form && readValue(text, form).value).toBe(stored)
  },
)
