/*
 * Checks the text of a badge: capped above `badgemax`, empty for a dot, and no badge for zero or
 * when switched off.
 */
import { expect, test } from 'vitest'
import { badgeOf } from './badge'

test.each([
  [{ showbadge: 1, badgemax: 99 }, 120, '99+'],
  [{ showbadge: 1, badgemax: 99 }, '7', '7'],
  [{ showbadge: 1 }, '新', '新'],
  [{ showbadge: 1, showbadgedot: true }, 3, ''],
  [{ showbadge: 1, showbadgedot: true }, 0, undefined],
  [{ showbadge: 0 }, 3, undefined],
])('%j with %j shows %j', (config, value, text) => {
  expect(badgeOf(config, value)?.text).toBe(text)
})
