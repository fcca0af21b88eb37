import { mkdirSync, mkdtempSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { dirname, join } from 'node:path'
import type { ControlDescriptor, GridColumn } from '@common/design'
import { findModel, openCompany } from '../../server/company/company'
import type { ModelField } from '../../server/company/model'
import type { Db } from '../../server/core/database'
import { gridFor, inputFor } from '../../server/designing/field-controls'
import type { Flow } from '../../server/flows/flow'
import { publishFlow } from '../../server/flows/runs'
import { companyIn } from '../../server/setup/company-in'
import { takeCompany } from '../../server/setup/prepare'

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

const text = (name: string, more: Partial<ModelField> = {}): ModelField => ({
  name,
  title: name,
  type: 'text',
  ...more,
})
const number = (name: string): ModelField => ({ name, title: name, type: 'number', precision: 2 })

const head = [
  text('number'),
  text('client', {
    refer: { type: 'client', from: 'code,name,phone', to: 'client,client_name,phone' },
  }),
  text('client_name'),
  text('phone'),
  text('address'),
  text('way'),
  text('remark'),
  number('rate'),
  number('total'),
]
const line = [
  text('product', {
    refer: { type: 'product', from: 'code,name,price', to: 'product,product_name,price' },
  }),
  text('product_name'),
  number('price'),
  number('quantity'),
  number('amount'),
  text('unit', { value: 'box' }),
  text('note'),
]

/** In the order of their columns. */
export const lineFields = line.map(({ name }) => name)

const later = (time: number) => `await new Promise((goOn) => setTimeout(goOn, ${time}))`

/** What scripts of designers do: they begin to edit, ask other servers, compute all lines anew. */
const scripts = {
  aftervoucherinit: `const { isnew, edit, node } = this.formpara
    if (isnew) await this.addVoucher()
    if (edit) this.editVoucher()
    if (node) this.data.remark = node.code`,
  headChange: `if (field === 'address') { ${later(700)}; this.data.way = 'to ' + value }
    const amountOf = ({ quantity, price }) => (quantity || 0) * (price || 0)
    if (field === 'rate' && value < 2) for (const line of this.data.lines) line.amount = amountOf(line)
    if (field === 'rate' && value > 1)
      this.data.lines = this.data.lines.map((line) => ({ ...line, amount: amountOf(line) }))`,
}
const sum = `this.form.data.total = this.form.columnSum('lines', 'amount') || 0`

const button = (words: string, btnfun: string, clickevent = '') => ({
  type: 'button',
  key: words,
  name: `button_${btnfun}`,
  text: words,
  btnfun,
  clickevent,
  visible: true,
  newrowcount: 3,
})

const grid = gridFor({ title: 'Lines', datasource: 'lines', fields: line, model: 'order' })
const columns = (grid.cols as GridColumn[]).map((column) => ({
  ...column,
  allownull: true,
  ...(column.field === 'amount' && { formula: '({quantity}||0)*({price}||0)' }),
}))

const inputs: ControlDescriptor[] = head.map((field) => ({
  ...inputFor(field, 'order'),
  key: field.name,
  name: field.name,
  usercssname: `entry ${field.name}`,
}))

/** Whoever has entered an order decides on it, too, and may change its remark meanwhile. */
const step = {
  ipasscount: 1,
  pertype: '2',
  veryperson: [{ copercode: 'bo', copername: 'Bo' }],
  editinfo: [{ FieldName: 'remark', FieldTitle: 'remark', IsHead: '是', Editable: true }],
}
const flow = {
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

const files = {
  'company/people.json': [{ code: 'bo', name: 'Bo', rights: 'user' }],
  'models/client.json': {
    title: 'Clients',
    key: 'code',
    fields: [text('code'), text('name'), text('phone')],
  },
  'rows/client.json': clients,
  'refers/client.json': { title: 'Clients', model: 'client' },
  'models/product.json': {
    title: 'Products',
    key: 'code',
    fields: [text('code'), text('name'), number('price')],
  },
  'rows/product.json': products,
  'refers/product.json': { title: 'Products', model: 'product' },
  'models/order.json': {
    title: 'Orders',
    key: 'number',
    numbering: { prefix: 'N', digits: 4 },
    flow: true,
    fields: head,
    bodies: [{ name: 'lines', title: 'Lines', fields: line, required: true }],
  },
  'rows/order.json': [1, 2, 3].map((place) => ({
    keyid: `order-${place}`,
    number: `N${place}`,
    client: 'C1',
    client_name: 'Mill',
    phone: '111',
    address: `first ${place}`,
    way: `to first ${place}`,
    total: 20,
    lines: [
      {
        product: 'P1',
        product_name: 'Saw',
        price: 10,
        quantity: 2,
        amount: 20,
        unit: 'box',
        note: `line ${place}`,
      },
    ],
  })),
  'forms/order.json': {
    title: 'Orders',
    datasets: [{ kind: 'datamodel', code: 'order', model: 'order' }],
    design: {
      form: { checklogin: 1, ...scripts },
      list: [
        {
          type: 'btngroup',
          key: 'toolbar',
          visible: true,
          cols: [
            button('新增', 'add'),
            button('修改', 'edit'),
            button('保存', 'save'),
            button('放弃', 'giveup'),
            button('复制', 'copy', 'await this.form.copyVoucher(this.form.data.keyid)'),
            button('删除', 'del'),
            button('提交', 'commit'),
            button('撤销', 'uncommit'),
            button('上一张', 'custom', "await this.form.toVoucher('prev')"),
            button('下一张', 'custom', "await this.form.toVoucher('next')"),
            button('暂存', 'custom', 'await this.form.saveTempData()'),
            button('取回', 'custom', 'await this.form.loadTempData()'),
          ],
        },
        {
          type: 'layout',
          key: 'head',
          gutter: 8,
          cols: [0, 1, 2].map((column) => ({
            span: 8,
            items: inputs.filter((_input, place) => place % 3 === column),
          })),
        },
        {
          ...grid,
          key: 'lines',
          name: 'lines',
          usercssname: 'lines',
          visible: true,
          addrow: 1,
          copyrow: 1,
          cols: [{ coltype: 'selection', label: '', width: 44, visible: true, key: 'ticks' }, ...columns],
          valuechanged: sum,
        },
      ],
    },
  },
}

/** Writes the company into a folder of its own. */
export function makeCompany(): string {
  const folder = mkdtempSync(join(tmpdir(), 'company-'))
  for (const [name, content] of Object.entries(files)) {
    const path = join(folder, name)
    mkdirSync(dirname(path), { recursive: true })
    writeFileSync(path, JSON.stringify(content))
  }
  return folder
}

/** Its records, in the data folder of a server that has not started yet. */
export function openRecords(data: string, folder: string): Db {
  const db = openCompany(data, companyIn(folder))
  takeCompany(db, new Date(), 0)
  publishFlow(db, findModel(db, 'order'), flow, new Date())
  return db
}
