import { clients, products } from './company'

/** What somebody has entered into an order, and what follows from it. */
export interface Order {
  head: Record<string, unknown>
  /** Prepared ones are empty. */
  lines: Record<string, unknown>[]
}

const headFields = ['client', 'client_name', 'phone', 'address', 'way', 'remark', 'total'] as const
const lineFields = ['product', 'product_name', 'price', 'quantity', 'amount', 'note'] as const

export const emptyOrder = (): Order => ({ head: {}, lines: [] })
export const copyOf = (order: Order): Order => structuredClone(order)

export function enterHead({ head }: Order, field: string, value: string): void {
  head[field] = value
  if (field === 'address') head.way = `to ${value}`
  const client = field === 'client' && clients.find(({ code }) => code === value)
  if (client) Object.assign(head, { client_name: client.name, phone: client.phone })
}

/** Prices change by the day: those of this moment are given. */
export function enterCell(
  { head, lines }: Order,
  row: number,
  field: string,
  value: string,
  prices: ReadonlyMap<string, number>,
): void {
  while (lines.length <= row) lines.push({})
  const line = lines[row] ?? {}
  line[field] = value
  if (field === 'product')
    Object.assign(line, {
      product_name: products.find(({ code }) => code === value)?.name,
      price: prices.get(value),
    })
  line.amount = Number(line.price ?? 0) * Number(line.quantity ?? 0)
  head.total = lines.reduce((sum, { amount }) => sum + Number(amount ?? 0), 0)
}

const plain = (value: unknown) => {
  const text = String(value ?? '')
  // Nobody sees whether an empty sum is 0.
  return text === '0' ? '' : text && !Number.isNaN(Number(text)) ? String(Number(text)) : text
}
const textOf = (row: Record<string, unknown>, fields: readonly string[]) =>
  fields.map((field) => plain(row[field])).join('|')

export const isBlank = (line: Record<string, unknown>): boolean => !/[^|]/.test(textOf(line, lineFields))

/** As people compare it. */
export const read = ({ head, lines }: Order, isStored = false): string[] => [
  textOf(head, headFields),
  ...lines.filter((line) => isStored || !isBlank(line)).map((line) => textOf(line, lineFields)),
]
