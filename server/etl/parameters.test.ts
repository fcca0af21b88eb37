/*
 * Checks both ways of putting parameters into a text: bind leaves a question mark and lists the
 * values in order, fill writes the value into the text itself.
 */
import { expect, it } from 'vitest'
import { parameterValues } from './parameters'

const user = { code: 'sheji', name: '', company: '', rights: [] }
/**
 * The quote in "Xi'an" shows that values stay out of the statement, and the blank in "a b" makes a
 * name that is refused.
 */
const parameters = [
  { paracode: 'para1', paraname: 'city', defvalue: "Xi'an", paramemo: '' },
  { paracode: 'para3', paraname: 'a b', defvalue: '', paramemo: '' },
  { paracode: 'para2', paraname: '月份', defvalue: 'yyyy-MM', paramemo: '' },
]
/**
 * Months count from 0, so this is March and "yyyy-MM" gives "2026-03".
 */
const { bind, fill } = parameterValues(parameters, { user, now: new Date(2026, 2, 5) })

// Quotes around a parameter go away, and a "%" beside it moves into the value. In the last row "@"
// belongs to plain text and stays.
it.each([
  ['city = {city}', 'city = ?', ["Xi'an"]],
  ["city = '{city}'", 'city = ?', ["Xi'an"]],
  ['city = @city', 'city = ?', ["Xi'an"]],
  ["city = '@city'", 'city = ?', ["Xi'an"]],
  ["city = ':para1'", 'city = ?', ["Xi'an"]],
  ["city like '%@city%'", 'city like ?', ["%Xi'an%"]],
  ["day like '{月份}%' and maker = '@sys_person'", 'day like ? and maker = ?', ['2026-03%', 'sheji']],
  ["city = { city } and day like '{ 月份 }%'", 'city = ? and day like ?', ["Xi'an", '2026-03%']],
  ["mail = 'a@city' or mail like '%@b%'", "mail = 'a@city' or mail like '%@b%'", []],
])('%s', (sql, text, values) => {
  expect(bind(sql)).toEqual({ text, values })
})

it.each(['{town}', "'{town}'", '@town', "'@town'", "'in {town}'"])(
  'names a parameter that is unknown: %s',
  (sql) => {
    expect(() => bind(`city = ${sql}`)).toThrow('没有参数[town]')
  },
)

it('names a parameter that no query can name', () => {
  expect(() => bind('city = {a b}')).toThrow('参数[a b]不能使用')
  expect(() => bind('city = {c d}')).toThrow('参数写作 {参数名}')
})

it('fills the constants of a condition alike', () => {
  expect(['@city', '%{月份}', 'a@city'].map(fill)).toEqual(["Xi'an", '%2026-03', 'a@city'])
  expect(() => fill('@town')).toThrow('没有参数[town]')
})
