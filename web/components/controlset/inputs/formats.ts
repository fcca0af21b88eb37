import type { Choice } from '@/components/designer/panel/rows'

/** Patterns that pickers and labels write alike. */
const timeFormats: readonly Choice[] = [
  ['HH:mm', '时分HH:mm'],
  ['HH:mm:ss', '时分秒HH:mm:ss'],
  ['MM', '月'],
  ['DD', '天DD'],
  ['WW', '周WW'],
  ['HH', '小时HH'],
  ['mm', '分钟mm'],
  ['ss', '秒ss'],
]

const numberFormats = ['.000000', '.00000', '.0000', '.000', '.00', '.0', ''].map((decimals): Choice => [
  `#,###${decimals}`,
  `数字#,###${decimals}`,
])

/** Years and days are small letters in the patterns of pickers. */
export const pickerFormats: readonly Choice[] = [
  ['', '无'],
  ['yyyy', '年YYYY'],
  ['yyyy-MM', '年月YYYY-MM'],
  ['yyyy-MM-dd', '短日期YYYY-MM-DD'],
  ['yyyy-MM-dd HH:mm:ss', '长日期YYYY-MM-DD HH:mm:ss'],
  ...timeFormats,
  ...numberFormats,
]

export const labelFormats: readonly Choice[] = [
  ['', '无'],
  ['custome', '自定义枚举'],
  ['YYYY', '年YYYY'],
  ['YYYY-MM', '年月YYYY-MM'],
  ['YYYY-MM-DD', '短日期YYYY-MM-DD'],
  ['YYYY-MM-DD HH:mm:ss', '长日期YYYY-MM-DD HH:mm:ss'],
  ...timeFormats,
  ...numberFormats,
]
