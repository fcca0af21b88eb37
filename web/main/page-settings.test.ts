// @vitest-environment happy-dom
import '@/lib/test-page'
import { expect, test } from 'vitest'
import { inputFontRules } from '@/kit/input-fonts'
import { completed, defaultLook } from './page-settings'

test('what a deployment names of the look counts, and the rest keeps its default', () => {
  // One case each: a plain value, a part two levels down, null, which counts as given because only
  // undefined takes the default, and `headstyle`, which the defaults lack.
  const own = {
    validatecode: true,
    input: { font: { size: '12pt' } },
    label_mobile: null,
    formstyle: { headstyle: 'underline' },
  }
  const look = completed<object>(defaultLook, own) as typeof defaultLook
  // Passes with a partial `font`; its other fields are checked next.
  expect(look).toMatchObject({ ...defaultLook, ...own })
  expect(look.input.font).toEqual({ ...defaultLook.input.font, size: '12pt' })

  const usual = defaultLook.input.font
  expect(inputFontRules('.form', usual, usual).trim()).toBe('')
  const rules = inputFontRules('.form', look.input.font, usual)
  expect(rules.match(/font-size:[^;}]*/g)).toEqual(['font-size:12pt', 'font-size:9pt'])
})
