/*
 * Checks which empty setting settingGap names first: a type passes without a form, because
 * listFormOf makes form_refer_person of it.
 */
import { expect, test } from 'vitest'
import { settingGap } from './open'

test.each([
  ['a type, which has a list of its own', { refertype: 'person' }, undefined],
  ['a list alone', { referformid: 'people' }, undefined],
  ['neither', {}, '参照窗体'],
])('a reference with %s', (_, settings, gap) => {
  // With these three filled, the list form is the one setting that can be missing.
  const fields = { keyfield: 'cname', referfield: 'cname', retfield: 'cperson' }
  expect(settingGap({ ...fields, ...settings })?.name).toBe(gap)
})
