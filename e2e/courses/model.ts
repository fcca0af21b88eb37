import { clients, products } from './company'

type Row = Record<string, unknown>

/** What somebody has entered into an order, and what follows from it. */
export interface Order {
  head: Row
  /** Prepared ones are empty. */
  lines: Row[]
}

export function enterHead({ head }: Order, field: string, value: string): void {
  if (head[field] === value) return
  head[field] = value
  if (field === 'address') head.way = `to ${value}`
  const client = field === 'client' && clients.find(({ code }) => code === value)
  if (client) Object.assign(head, { client_name: client.name, phone: client.phone })
}

export function enterCell(
  { head, lines }: Order,
  row: number,
  field: string,
  value: string,
  price = 0,
): void {
  while (lines.length <= row) lines.push({})
  const line = lines[row] as Row
  if (line[field] === value) return
  line[field] = value
  if (field === 'product')
    Object.assign(line, { product_name: products.find(({ code }) => code === value)?.name, price })
  line.amount = Number(line.price ?? 0) * Number(line.quantity ?? 0)
  head.total = lines.reduce((sum, { amount }) => sum + Number(amount ?? 0), 0)
}

const headFields = ['client', 'client_name', 'phone', 'address', 'way', 'remark', 'total']
const lineFields = ['product', 'product_name', 'price', 'quantity', 'amount', 'note']

// Nobody sees whether an empty sum is 0.
const textOf = (row: Row, fields: readonly string[]) =>
  fields.map((field) => String(row[field] || '').replace(/^0$|\.0+$/, '')).join('|')

export const isBlank = (line: Row): boolean => !/[^|]/.test(textOf(line, lineFields))

/** As people compare it. What is stored has no prepared lines. */
export const read = ({ head, lines }: Order, isStored = false): string[] => [
  textOf(head, headFields),
  ...lines.filter((line) => isStored || !isBlank(line)).map((line) => textOf(line, lineFields)),
]
