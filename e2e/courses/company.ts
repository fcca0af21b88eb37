/*
 * Describes a small company as data: a person, models with their rows, lists to pick from, a flow
 * and the form for orders. `files` maps paths to contents for the company folder, while `flow`
 * stands apart because it is published into the database. The model, the inputs and the grid of an
 * order are all derived from `head` and `line`, so a field added there turns up in each of them.
 */
import type { ControlDescriptor, GridColumn } from '@common/design'
import type { ModelField } from '../../server/company/model'
import { gridFor, inputFor } from '../../server/designing/field-controls'
import type { Flow } from '../../server/flows/flow'
import { toolbar } from '../own-company'

/**
 * These rows are stored, and `enterHead` looks up in them what an order should hold, so both sides
 * change together. The same goes for the products and `enterCell`, except for the price, which is
 * handed to it.
 */
export const clients = [
  { code: 'C1', name: 'Mill', phone: '111' },
  { code: 'C2', name: 'Farm', phone: '222' },
]
export const products = [
  { code: 'P1', name: 'Saw', price: 10 },
  { code: 'P2', name: 'Axe', price: 20 },
  { code: 'P3', name: 'Nail', price: 3 },
  { code: 'P4', name: 'Rope', price: 7 },
]

/**
 * `more` comes last and can replace the title or the type, as `number` does.
 */
const text = (name: string, more?: Partial<ModelField>): ModelField => ({
  name,
  title: name,
  type: 'text',
  ...more,
})
const number = (name: string) => text(name, { type: 'number', precision: 2 })
/**
 * `from` and `to` belong together by their places: picking C1 puts C1 into `client`, Mill into
 * `client_name` and 111 into `phone`.
 */
const client = { type: 'client', from: 'code,name,phone', to: 'client,client_name,phone' }
const product = { type: 'product', from: 'code,name,price', to: 'product,product_name,price' }

const head = [
  ...[text('number'), text('client', { refer: client }), text('client_name'), text('phone')],
  ...[text('address'), text('way'), text('remark'), number('rate'), number('total')],
]
/**
 * `unit` begins with a value, so a line can hold something that nobody has entered; `isBlank` in
 * the model of the courses does not look at it.
 */
const line = [
  ...[text('product', { refer: product }), text('product_name'), number('price'), number('quantity')],
  ...[number('amount'), text('unit', { value: 'box' }), text('note')],
]
/** In the order of their columns. */
export const lineFields = line.map(({ name }) => name)

/** What scripts of designers do: they begin to edit, ask other servers, compute all lines anew. */
const scripts = {
  aftervoucherinit: `const { isnew, edit, node } = this.formpara
    if (isnew) await this.addVoucher()
    if (edit) this.editVoucher()
    if (node) this.data.remark = node.code`,
  headChange: `if (field === 'address') {
      await new Promise((goOn) => setTimeout(goOn, 700))
      this.data.way = 'to ' + value
    }
    const amountOf = ({ quantity, price }) => (quantity || 0) * (price || 0)
    if (field === 'rate' && value < 2) for (const line of this.data.lines) line.amount = amountOf(line)
    if (field === 'rate' && value > 1)
      this.data.lines = this.data.lines.map((line) => ({ ...line, amount: amountOf(line) }))`,
}

/**
 * The form deals these out to three columns by place modulo 3: number, phone and remark; client,
 * address and rate; client_name, way and total.
 */
const inputs: ControlDescriptor[] = head.map((field) => ({
  ...inputFor(field, 'order'),
  key: field.name,
  name: field.name,
  usercssname: `entry ${field.name}`,
}))

const grid = gridFor({ title: 'Lines', datasource: 'lines', fields: line, model: 'order' })
/**
 * Empty cells count as 0 in the formula: 3 at 7 make 21, and a price without a quantity makes 0.
 * `amountOf` in the script above and `enterCell` in the model compute the same, and all three have
 * to agree.
 */
const columns = (grid.cols as GridColumn[]).map((column) => ({
  ...column,
  allownull: true,
  ...(column.field === 'amount' && { formula: '({quantity}||0)*({price}||0)' }),
}))
/**
 * The column for ticks stands before those of the fields and is not among `lineFields`. Amounts of
 * 20 and 21 make a total of 41, and an empty sum becomes 0. `spot` looks for the class `lines`
 * when the editor of a cell covers it.
 */
const lines = {
  ...grid,
  ...{ key: 'lines', name: 'lines', usercssname: 'lines', visible: true, addrow: 1, copyrow: 1 },
  cols: [{ coltype: 'selection', label: '', width: 44, visible: true, key: 'ticks' }, ...columns],
  valuechanged: `this.form.data.total = this.form.columnSum('lines', 'amount') || 0`,
}

/** Whoever has entered an order decides on it, too, and may change its remark meanwhile. */
const step = {
  ipasscount: 1,
  pertype: '2',
  veryperson: [{ copercode: 'bo', copername: 'Bo' }],
  editinfo: [{ FieldName: 'remark', FieldTitle: 'remark', IsHead: '是', Editable: true }],
}
/**
 * A straight way from the start over one approval to the end. The cast by way of `unknown`
 * switches off the comparison with `Flow`, so a misspelt name shows up only when the flow is used.
 */
export const flow = {
  nodeList: [
    { id: 'start', meta: { prop: 'start' } },
    { id: 'chief', meta: { prop: 'approval', desc: 'Chief', data: step } },
    { id: 'end', meta: { prop: 'end' } },
  ],
  linkList: [
    { startId: 'start', endId: 'chief' },
    { startId: 'chief', endId: 'end' },
  ],
} as unknown as Flow

/**
 * Nothing here is computed, so the values must already fit each other: name and phone are those of
 * C1, `way` follows from `address`, and the total is the amount of the single line.
 */
const first = {
  client: 'C1',
  client_name: 'Mill',
  phone: '111',
  address: 'first',
  way: 'to first',
  total: 20,
}
/**
 * 2 at 10 make the amount of 20, which is also the total above.
 */
const firstLine = { product: 'P1', product_name: 'Saw', price: 10, quantity: 2, amount: 20, unit: 'box' }

export const files = {
  'company/people.json': [{ code: 'bo', name: 'Bo', rights: 'user' }],
  'models/client.json': {
    title: 'Clients',
    key: 'code',
    fields: ['code', 'name', 'phone'].map((name) => text(name)),
  },
  'rows/client.json': clients,
  'refers/client.json': { title: 'Clients', model: 'client' },
  'models/product.json': {
    title: 'Products',
    key: 'code',
    fields: [text('code'), text('name'), number('price')],
  },
  'rows/product.json': products,
  'refers/product.json': {
    title: 'Products',
    model: 'product',
    sort: [{ property: 'code', direction: 'asc' }],
  },
  'models/order.json': {
    title: 'Orders',
    key: 'number',
    numbering: { prefix: 'N', digits: 4 },
    flow: true,
    fields: head,
    bodies: [{ name: 'lines', title: 'Lines', fields: line, required: true }],
  },
  'rows/order.json': [1, 2, 3].map((place) => ({
    ...first,
    keyid: `order-${place}`,
    number: `N${place}`,
    lines: [{ ...firstLine, note: `line ${place}` }],
  })),
  'forms/order.json': {
    title: 'Orders',
    datasets: [{ kind: 'datamodel', code: 'order', model: 'order' }],
    design: {
      form: { checklogin: 1, ...scripts },
      list: [
        toolbar(
          3,
          ...[
            ['新增', 'add'],
            ['修改', 'edit'],
            ['保存', 'save'],
            ['放弃', 'giveup'],
            ['提交', 'commit'],
          ],
          ['复制', 'copy', 'await this.form.copyVoucher(this.form.data.keyid)'],
          ['上一张', 'custom', "await this.form.toVoucher('prev')"],
          ['下一张', 'custom', "await this.form.toVoucher('next')"],
          ['暂存', 'custom', 'await this.form.saveTempData()'],
          ['取回', 'custom', 'await this.form.loadTempData()'],
        ),
        {
          type: 'layout',
          key: 'head',
          gutter: 8,
          cols: [0, 1, 2].map((column) => ({
            span: 8,
            items: inputs.filter((_input, place) => place % 3 === column),
          })),
        },
        lines,
      ],
    },
  },
}
