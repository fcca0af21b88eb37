/*
 * Computes the requests of the demo company from their index, with goods from the product rows;
 * dates, codes, lines and totals all follow from it.
 */
import dayjs from 'dayjs'
import type { StartRow } from '../../company/company'
import { rows as products } from './product'

const reasons: [type: string, department: string, person: string, code: string, reason: string][] = [
  ['stock', '仓储物流部', '邓涛', 'dengtao', '低于安全库存，按月补货'],
  ['office', '人事行政部', '宋雨', 'songyu', '新同事入职，添置办公用品'],
  ['project', '华东销售部', '李娜娜', 'lina', '客户样板间布置'],
  ['stock', '采购部', '吴芳菲', 'wufang', '供应商涨价前备货'],
  ['project', '销售中心', '张唯一', 'zhangwei', '展会样品'],
]

const perMonth = 5

/** Five requests a month over a year; `approvals.ts` sends most of them on their way. */
export function rows(): StartRow[] {
  const goods = products()
  return Array.from({ length: 12 * perMonth }, (_, index) => {
    const place = index % perMonth
    // Places fall on the 5th, 10th, 15th, 20th and 25th, so no date leaves its month and the codes
    // stay unique. Index 7 is place 2 of the second month: the 15th, with a code that ends in 003.
    const day = dayjs('2026-01-05')
      .add(Math.floor(index / perMonth), 'month')
      .add(place * 5, 'day')
    const [ctypecode = '', cdept = '', cperson = '', zolva_maker = '', creason = ''] =
      reasons[index % reasons.length] ?? []
    const lines = Array.from({ length: 1 + (index % 4) }, (_line, row) => {
      const product = goods[(index * 19 + row * 7) % goods.length]
      // Requests are priced at what the goods cost, not at what they sell for.
      const iprice = product?.icost ?? 0
      // Runs from 5 to 40 in steps of five: index 7 gives 40 in its first row and 5 in its second.
      const iquantity = 5 * (1 + ((index + row) % 8))
      return {
        cproduct: product?.ccode ?? '',
        cproductname: product?.cname ?? '',
        cspec: product?.cspec ?? '',
        cunit: product?.cunit ?? '',
        iquantity,
        iprice,
        iamount: Math.round(iquantity * iprice * 100) / 100,
      }
    })
    return {
      ccode: `PR${day.format('YYYYMM')}${String(place + 1).padStart(3, '0')}`,
      ctypecode,
      ddate: day.format('YYYY-MM-DD'),
      cperson,
      zolva_maker,
      cdept,
      dneeded: day.add(10, 'day').format('YYYY-MM-DD'),
      creason,
      itotal: Math.round(lines.reduce((sum, line) => sum + line.iamount, 0) * 100) / 100,
      request_lines: lines,
    }
  })
}
