import { getLang, isChinese } from './translation'

/** A copy of plain data with other texts. */
export function withTexts(data: unknown, change: (text: string, key: string) => string, key = ''): unknown {
  if (typeof data === 'string') return change(data, key)
  if (Array.isArray(data)) return data.map((entry) => withTexts(entry, change, key))
  if (typeof data !== 'object' || data === null) return data
  return Object.fromEntries(
    Object.entries(data).map(([name, value]) => [name, withTexts(value, change, name)]),
  )
}

const isSource = (text: string) => /\p{Script=Han}/u.test(text)

/** What the program itself brings as data, such as examples, as the user reads it. Names and colours stay. */
export function inLanguage<Data>(data: Data): Data {
  return isChinese()
    ? data
    : (withTexts(data, (text) => (isSource(text) ? getLang(text, 'example') : text)) as Data)
}
