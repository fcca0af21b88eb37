/*
 * Pairs of stored pattern and shown text, one list for pickers and one for labels, both ending in
 * the shared time and number formats.
 */
import type { Choice } from '@/components/designer/panel/rows'
import { dateFormats, numberFormats, timeFormats } from '@/components/designer/panel/value-formats'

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

/**
 * The `options.enumarr` row compares `options.formatter` with 'custome', so that value must change
 * in both places or in neither.
 */
export const labelFormats: readonly Choice[] = [
  ['', '无'],
  ['custome', '自定义枚举'],
  ...dateFormats,
  ...timeFormats,
  ...numberFormats,
]
