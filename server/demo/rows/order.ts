/*
 * Computes the orders of the demo company, each with its lines, from the customers file and the
 * product rows. Every order takes its date, customer, goods and quantities from its index by plain
 * arithmetic; the line amounts are summed into the total, from which follows what has been
 * received. Only the count per month passes from one order to the next, so they must be made in
 * order of index.
 */
import dayjs from 'dayjs'
import { readDemoFile } from '../files'
import type { StartRow } from '../../company/company'
import { rows as products } from './product'

interface Customer {
  ccode: string
  cname: string
  ccontact: string
  cphone: string
  ccity: string
  caddress: string
  csales: string
  csalesname: string
}

const firstDay = dayjs('2025-01-02')
const latestOrders = 20

/** Orders of two years. What varies follows from the order's number, so every start makes the same. */
export function rows(count = 2000): StartRow[] {
  const customers = readDemoFile<Customer[]>('rows/customer.json')
  const goods = products()
  const numbers = new Map<string, number>()

  return Array.from({ length: count }, (_, index) => {
    // Spreads any count over the same 710 days: of 2000 orders, index 1000 falls on day 355 and
    // index 1999 on day 709.
    const day = firstDay.add(Math.floor((index * 710) / count), 'day')
    const month = day.format('YYYYMM')
    // Days never go back as the index grows, so the codes run on without gaps within a month.
    const number = (numbers.get(month) ?? 0) + 1
    numbers.set(month, number)
    const customer = pick(customers, index * 17 + (index >> 3))
    const lines = Array.from({ length: lineCount(index) }, (_line, place) => {
      const product = pick(goods, index * 7 + place * 13)
      const quantity = 1 + ((index * 11 + place * 5) % 24)
      return {
        cproduct: product.ccode,
        cproductname: product.cname,
        cspec: product.cspec,
        cunit: product.cunit,
        iquantity: quantity,
        iprice: product.iprice,
        iamount: cents(quantity * product.iprice),
        ddelivery: day.add(5 + (place % 3) * 3, 'day').format('YYYY-MM-DD'),
      }
    })
    const total = cents(lines.reduce((sum, line) => sum + line.iamount, 0))
    return {
      ccode: `SO${month}${String(number).padStart(4, '0')}`,
      ctypecode: index % 9 === 4 ? 'project' : index % 31 === 7 ? 'sample' : 'normal',
      ddate: day.format('YYYY-MM-DD'),
      ccustomer: customer.ccode,
      ccustomername: customer.cname,
      ccontact: customer.ccontact,
      cphone: customer.cphone,
      ccity: customer.ccity,
      caddress: customer.caddress,
      ddelivery: day.add(7, 'day').format('YYYY-MM-DD'),
      cpayment: pick(['monthly', 'cash', 'monthly', 'quarterly'], index),
      cservices: pick(['', 'install,upstairs', '', 'upstairs', 'recycle'], index),
      burgent: Number(index % 13 === 5),
      idiscount: 1,
      itotal: total,
      ireceived: received(total, index, count),
      csales: customer.csales,
      csalesname: customer.csalesname,
      cdept: '销售中心',
      // Only the latest orders have their way through approval on record.
      cstate: index < count - latestOrders ? '通过' : '',
      order_lines: lines,
    }
  })
}

/** Mostly a handful; a few orders fill a warehouse. */
const lineCount = (index: number) => (index % 200 === 199 ? 50 : 2 + (index % 5))

/** Most of the older orders are paid, some in part; customers take their time with the latest. */
function received(total: number, index: number, count: number): number {
  // Of 2000 orders, index 1801 is paid in full and 1802 not at all; 1414 is half paid and 1415 in
  // full.
  if (index > count * 0.9) return index % 4 === 1 ? total : 0
  return index > count * 0.7 && index % 17 === 3 ? cents(total / 2) : total
}

const cents = (amount: number) => Math.round(amount * 100) / 100

/**
 * Goes round the list, so an index may be of any size from 0; an empty list would give undefined
 * in spite of the type.
 */
function pick<Item>(list: readonly Item[], index: number): Item {
  return list[index % list.length] as Item
}
