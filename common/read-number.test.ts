/*
 * Checks readNumber on amounts as people and ledgers write them, expecting undefined wherever a
 * text could mean something else.
 */
import { expect, test } from 'vitest'
import { readNumber } from './read-number'

// Spreading the string makes one case per sign, tried bare and before 元, because a run of Han
// characters passes as a unit only if none is in noUnit.
test.each([...'万萬亿億百佰千仟十拾点點时時号號半折五'])('3%s is more than a number with a unit', (sign) => {
  expect([readNumber('3' + sign), readNumber(`3${sign}元`)]).toEqual([undefined, undefined])
})

test.each([
  ['1,234.5', 1234.5],
  [' －１２ ', -12],
  ['\u2212¥1,200.50', -1200.5],
  ['9。5', 9.5],
  ['25%', 0.25],
  ['２５％', 0.25],
  ['1,234.5 %', 12.345],
  ['25‰', 0.025],
  ['%', undefined],
  ['1,23', undefined],
  ['0,335', undefined],
  ['12 kg', 12],
  ['-￥1,200.50元', -1200.5],
  ['12个', 12],
  ['(1,200.50)', -1200.5],
  ['（￥300）', -300],
  ['(-5)', undefined],
  ['(a)', undefined],
  ['12o', undefined],
  ['12-', undefined],
  ['¥1,300.00-', -1300],
  ['-300.00-', undefined],
  ['12 DR', undefined],
  ['12贷', undefined],
  ['3月', undefined],
  ['1.5万元', undefined],
  ['5 m', 5],
  ['5 k', undefined],
  ['5 M', undefined],
  ['5 pm', undefined],
  ['999,999,999,999,999', 999999999999999],
  ['6222021234567890123', undefined],
  ['', undefined],
])('%j is the number %j', (text, number) => {
  // Shares compare exactly because "1,234.5 %" becomes "1234.5e-2", with no division to round.
  expect(readNumber(text)).toBe(number)
})
