import type { Choice } from './rows'

/** The patterns that labels and grid columns show values by, for designers to choose from. */

export const dateFormats: readonly Choice[] = [
  ['YYYY', '年YYYY'],
  ['YYYY-MM', '年月YYYY-MM'],
  ['YYYY-MM-DD', '短日期YYYY-MM-DD'],
  ['YYYY-MM-DD HH:mm:ss', '长日期YYYY-MM-DD HH:mm:ss'],
]

export const timeFormats: readonly Choice[] = [
  ['HH:mm', '时分HH:mm'],
  ['HH:mm:ss', '时分秒HH:mm:ss'],
  ['MM', '月'],
  ['DD', '天DD'],
  ['WW', '周WW'],
  ['HH', '小时HH'],
  ['mm', '分钟mm'],
  ['ss', '秒ss'],
]

export const numberFormats = ['.000000', '.00000', '.0000', '.000', '.00', '.0', ''].map(
  (decimals): Choice => [`#,###${decimals}`, `数字#,###${decimals}`],
)
