import type { Company, RowSource, StartRow } from '../../company/company'
import { readDemoFile } from '../files'
import { rows as definitions } from './json_definition'
import { rows as orders } from './order'
import { rows as products } from './product'
import { rows as requests } from './request'

const fromFile = (model: string) => () => readDemoFile<StartRow[]>(`rows/${model}.json`)

/** With the person who made each row, whom one of its fields names. */
const madeBy =
  (field: string, rows: RowSource): RowSource =>
  (count) =>
    rows(count).map((row) => ({ ...row, zolva_maker: row[field] ?? '' }))

/** The records of the demo company, by their data model. */
export const demoRows: Company['rows'] = new Map([
  ['customer', madeBy('csales', fromFile('customer'))],
  ['gallery', fromFile('gallery')],
  ['json_definition', definitions],
  ['order', madeBy('csales', orders)],
  ['product', products],
  ['request', requests],
])
