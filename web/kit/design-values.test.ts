/*
 * Pins how words and lengths stored in designs become those of the kit, the date library and style
 * sheets. Each table pairs a stored text with its result, odd spellings and missing values
 * included.
 */
import dayjs from 'dayjs'
import { expect, it } from 'vitest'
import {
  datePattern,
  iconClass,
  inPixels,
  kitButtonLook,
  kitSize,
  themeStyle,
  withUnit,
} from './design-values'

// Bracketed text has to be matched before the letters, or the d and y of "[day]" would become
// capitals too. Small hh stays as it is, so 16 o'clock gives 04.
it.each([
  ['yyyy/MM/dd HH:mm:ss', '2026/01/05 16:07:08'],
  ['yyyy-MM-dd hh:mm', '2026-01-05 04:07'],
  ['yyyyMMdd', '20260105'],
  ['YYYY年M月D日', '2026年1月5日'],
  ['yyyy [day] d', '2026 day 5'],
])('formats a date by %s', (pattern, wanted) => {
  expect(dayjs('2026-01-05 16:07:08').format(datePattern(pattern))).toBe(wanted)
})

it('gives backgrounds in style texts the colours of the theme', () => {
  expect(themeStyle('padding:2px;background: #FFF;color:#fff')).toBe(
    'padding:2px;background: var(--surface);color:#fff',
  )
  // Only a value that is a listed colour as a whole is replaced, so one with an image behind the
  // colour stays.
  expect(themeStyle('background:#fff url(a.png);background-color:#123')).toBe(
    'background:#fff url(a.png);background-color:#123',
  )
})

// The empty text is a stored size and means large, while undefined has none and gets the default.
it('reads the words of older designs', () => {
  expect(['mini', 'small', 'medium', 'large', '', undefined].map(kitSize)).toEqual([
    'small',
    'default',
    'default',
    'large',
    'large',
    'default',
  ])
  expect(kitButtonLook('text')).toEqual({ type: 'primary', text: true })
  expect(kitButtonLook('danger')).toEqual({ type: 'danger', text: false })
  expect(kitButtonLook('')).toEqual({ type: '', text: false })
})

it.each([
  ['qelu-common-suo', 'iconfont qelu-common-suo'],
  ['icon iconfont qelu-common-suo', 'icon iconfont qelu-common-suo'],
  ['el-icon-edit', 'el-icon-edit'],
  [undefined, ''],
])('completes the icon classes "%s"', (stored, wanted) => {
  expect(iconClass(stored)).toBe(wanted)
})

// The third column is undefined unless the whole text is one pixel length. The empty text needs
// its own check there, since Number('') would give 0.
it.each([
  [20, '20px', 20],
  ['20', '20px', 20],
  [' 20px ', '20px', 20],
  ['-1.5', '-1.5px', -1.5],
  [0, '0px', 0],
  ['10 20px 0 auto', '10px 20px 0px auto', undefined],
  ['50%', '50%', undefined],
  ['80vh', '80vh', undefined],
  ['２５０', '250px', 250],
  ['250px;', '250px', 250],
  ['0 4 px 5 %', '0px 4px 5%', undefined],
  ['calc((100% - 3 * 8px) / 4)', 'calc((100% - 3 * 8px) / 4)', undefined],
  ['', '', undefined],
  [undefined, '', undefined],
])('reads the length %j', (stored, css, pixels) => {
  expect(withUnit(stored)).toBe(css)
  expect(inPixels(stored)).toBe(pixels)
})
