import { halfWidth } from './half-width'

/** What numbers are counted in where people leave out zeros. */
export interface CountedIn {
  /** As it is written: "万元". */
  name: string
  factor: number
}

const factors: Record<string, number> = {
  千: 1000,
  万: 10_000,
  萬: 10_000,
  十万: 100_000,
  百万: 1_000_000,
  千万: 10_000_000,
  亿: 100_000_000,
  億: 100_000_000,
  "'000": 1000,
  thousand: 1000,
  million: 1_000_000,
}

const counted = '元|[美港日欧]元|港币|英镑|卢布|人民币|[个件台只套股吨人户箱张]'
/** "单位：万元", "预算表（人民币千元）". "万达" is a name, "千克" a weight, and what is counted in "元" leaves out nothing. */
const chinese = new RegExp(
  `(?:单位[:为]?|[([【])\\s*(?:人民币|rmb|[¥￥])?\\s*((十万|百万|千万|[千万萬亿億])(?:${counted})?|${counted})(?!\\p{Script=Han})`,
  'iu',
)
const english = /((?:\b(?:rmb|cny|usd|eur)|[¥$€£])?\s*('000)(?![\d,])|\bin (thousand|million)s?\b)/i

/** What a title or a note says of the numbers beside it. */
export function countedIn(text: string): CountedIn | undefined {
  const plain = halfWidth(text).replaceAll('’', "'")
  const [, name = '', ...signs] = chinese.exec(plain) ?? english.exec(plain) ?? []
  const sign = signs.find(Boolean)?.toLowerCase() ?? ''
  return name ? { name: name.trim(), factor: factors[sign] ?? 1 } : undefined
}

/**
 * What the numbers of an import's column have to be multiplied by for its field, by a title such as "金额（万元）>金额". A
 * heading counts before what stands above all of them, and fields may be counted in thousands themselves.
 */
export function countedFor(title: string, above?: CountedIn): CountedIn | undefined {
  const [heading = '', field = heading] = title.split('>')
  const own = countedIn(heading) ?? above
  const factor = (own?.factor ?? 1) / (countedIn(field)?.factor ?? 1)
  return own && factor > 1 ? { name: own.name, factor } : undefined
}
