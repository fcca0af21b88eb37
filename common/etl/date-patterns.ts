/** What a parameter can take from the day on which a process runs: the stored pattern, and how it is offered. */
export const datePatterns: readonly (readonly [pattern: string, label: string])[] = [
  // Stored flows hold the first one with its blank.
  ['yyyy ', '年yyyy '],
  ['yyyy-MM', '年月yyyy -MM'],
  ['yyyyMM', '年月yyyyMM'],
  ['yyyy.MM', '年月yyyy.MM'],
  ['yyyy/MM', '年月yyyy/MM'],
  ['yyyy-MM-dd', '短日期yyyy -MM-dd'],
  ['yyyyMMdd', '短日期yyyyMMdd'],
  ['yyyy/MM/dd', '短日期yyyy/MM/dd'],
  ['yyyy-MM-dd HH:mm:ss', '长日期yyyy-MM-dd HH:mm:ss'],
  ['yyyyMMdd HH:mm:ss', '长日期yyyyMMdd HH:mm:ss'],
  ['yyyy/MM/dd HH:mm:ss', '长日期yyyy/MM/dd HH:mm:ss'],
  ['HH:mm', '时分HH:mm'],
  ['HH:mm:ss', '时分秒HH:mm:ss'],
  ['MM', '月MM'],
  ['dd', '天dd'],
  ['WW', '周WW'],
  ['HH', '小时HH'],
  ['mm', '分钟mm'],
  ['ss', '秒ss'],
]
