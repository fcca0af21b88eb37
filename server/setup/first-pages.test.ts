/*
 * Checks the generated forms by flattening their designs into arrays of controls and comparing
 * fields, locks, widths and keys with the data model behind them. The first test runs over the
 * whole company that the test server starts with; most others work on small models, often
 * variations of `loan`, and store nothing. One test writes a company folder and starts it twice,
 * because a list takes its formats and hidden columns from a saved record form at the next start.
 * The last one holds the wording of the forms against the translation file.
 */
import { readFileSync } from 'node:fs'
import { afterAll, expect, it } from 'vitest'
import { walkControls, type ControlDescriptor } from '../../common/design'
import { companyOf } from '../company/company'
import type { DataModel, ModelField } from '../company/model'
import { sourceOf } from '../company/source'
import { stateFieldsOf } from '../company/tables'
import { gridFor } from '../designing/field-controls'
import { newFolder, saveDesign } from './company-testing'
import { storeFormFile, type FormFile } from './form-files'
import { startTestServer } from '../testing'
import { listForm, referenceForm } from './list-forms'
import { recordForm } from './record-form'

const { db, stop } = startTestServer()
afterAll(stop)

const { models, lists, refers } = companyOf(db)
const controlsOf = ({ design }: FormFile) => [...walkControls(design.list)]
/**
 * Controls without a field add nothing, and a missing grid counts as one without fields, so that a
 * comparison fails with a readable difference instead of throwing.
 */
const fieldsOf = (controls: ControlDescriptor[] = []) => controls.flatMap(({ field }) => field ?? [])

it('makes forms of all models, lists and references that can be stored, and record forms lack no field', () => {
  for (const list of lists.values()) storeFormFile(db, 'first', listForm(list))
  for (const refer of refers.values()) storeFormFile(db, 'first', referenceForm(refer))
  for (const model of models.values()) {
    const form = recordForm(model)
    storeFormFile(db, 'first', form)
    const controls = controlsOf(form)
    const names = model.fields.map(({ name }) => name)
    // No input is expected for `cversion`. Both sides are sorted below, so order doesn't matter,
    // but a field that is missing or stands twice still fails.
    const states = stateFieldsOf(model).filter((name) => name !== 'cversion')
    const inputs = controls.filter(({ type, field }) => type && field)
    expect(fieldsOf(inputs).sort(), model.code).toEqual([...names, ...states].sort())
    for (const { name, fields } of model.bodies ?? []) {
      const grid = controls.find((control) => control.type === 'table' && control.datasource === name)
      // Columns are compared unsorted: they have to keep the order of the body's fields.
      expect(fieldsOf(grid?.cols), name).toEqual(fields.map((field) => field.name))
    }
  }
})

const text = { title: 'Text', type: 'text' } as const
/**
 * `book` names `bookname`, `shelf` and `other` among the fields that it fills, but `other` is a
 * reference itself and so doesn't count as filled. `bookname` stands before `book` and `shelf`
 * well behind it, so grouping has to move fields both ways. `shelf` is named by both references
 * and may still be placed only once.
 */
const loan: DataModel = {
  code: 'loan',
  title: `A reader's "loan"`,
  key: 'number',
  numbering: { prefix: 'L', digits: 3 },
  flow: true,
  audit: true,
  fields: [
    { ...text, name: 'bookname' },
    { ...text, name: 'number' },
    { ...text, name: 'k1' },
    {
      ...text,
      name: 'book',
      refer: { type: 'book', from: 'code,name,shelf,next', to: 'book,bookname,shelf,other' },
    },
    { ...text, name: 'remark', length: 2000 },
    { ...text, name: 'shelf', type: 'list' },
    { ...text, name: 'other', refer: { type: 'book', from: 'code,shelf', to: 'other,shelf' } },
  ],
}

it('sums up amounts, but neither prices nor rates', () => {
  // What counts is how a title ends: 单价, 税率, 标准价格 and Unit price match `perUnit` and get no sum.
  // 总价 ends in 价 as well, but the 总 before it rules the match out, and Price total has its price
  // at the start.
  const titles = ['数量', '单价', '总价', '税率', '标准价格', 'Unit price', 'Price total']
  const fields = titles.map((title, at): ModelField => ({ name: `n${at}`, title, type: 'number' }))
  const form = recordForm({ ...loan, bodies: [{ name: 'lines', title: 'Lines', fields }] })
  const { cols = [] } = controlsOf(form).find(({ datasource }) => datasource === 'lines') ?? {}
  const summed = cols.flatMap(({ autosum, label }) => (autosum ? label : []))
  expect(summed).toEqual(['数量', '总价', 'Price total'])
})

it('keeps a reference and what it fills in one row, each field once, and locks what nobody types', () => {
  const controls = controlsOf(recordForm(loan))
  // The row of `number` and `k1` has two fields of three, so it isn't full and the next row opens
  // a second grid. The group of `book`, `bookname` and `shelf` wouldn't fit behind those two (2 +
  // 3 > 3) and fills a row itself. From there each row is full or holds a long text, so `remark`
  // and then `other`, `cstate` and `cvery` are pushed into the same grid.
  const grids = controls
    .filter(({ type }) => type === 'layout')
    .map(({ cols = [] }) => cols.flatMap(({ items }) => fieldsOf(items)))
  // On tablets, where two fields stand in a row, the full rows flow on.
  expect(grids).toEqual([
    ['number', 'k1'],
    ['book', 'bookname', 'shelf', 'remark', 'other', 'cstate', 'cvery'],
  ])
  const locked = controls.filter(({ options }) => options?.breadonly)
  // `number` is locked because the model numbers its records; without `numbering` the key would be
  // required instead.
  expect(fieldsOf(locked)).toEqual(['number', 'bookname', 'shelf', 'cstate', 'cvery'])
  // This is `shelf`, a list without choices. As a reference fills it, there is nothing to pick,
  // and it becomes a plain text input.
  expect(locked[2]?.type).toBe('text')
  // In the lines of a grid only what a reference fills is locked; `number` stays open there,
  // although it is the key of the model.
  const { cols = [] } = gridFor({ title: '', datasource: 'lines', model: 'loan', fields: loan.fields })
  expect(fieldsOf(cols.filter(({ editable }) => !editable))).toEqual(['bookname', 'shelf'])
})

it('gives each column the room of its words, and no note more than a line', () => {
  const fields: ModelField[] = [
    { ...text, name: 'number', title: 'Number' },
    { ...text, name: 'state', title: 'Condition when handed over', choices: [{ code: 'new', name: 'New' }] },
    { name: 'due', title: 'Return by', type: 'date' },
    { ...text, name: 'note', title: 'Note' },
    { ...text, name: 'fee', title: '付款方式', choices: [{ code: 'cash', name: '现金' }] },
  ]
  const source = sourceOf(
    'loans',
    { title: 'Loans', model: 'loan' },
    new Map([['loan', { ...loan, fields }]]),
  )
  const { cols = [] } = controlsOf(listForm(source)).find(({ type }) => type === 'table') ?? {}
  const column = (name: string) => cols.find(({ field, visible }) => field === name && visible !== false)
  // `parseFloat` drops the unit behind the number. A column that is missing gives NaN, which fails
  // the comparisons below.
  const widths = fields.map(({ name }) => parseFloat(String(column(name)?.width)))
  expect(Math.max(...widths)).toBeLessThan(2 * Math.min(...widths))
  // "Condition when" takes more than the dates, whose column once was as wide.
  expect(widths[1]).toBeGreaterThan(widths[2] ?? 0)
  // A title of four characters stands in one line, as beside a date.
  expect(widths[4]).toBe(widths[2])
  // Neither field states a length, so both count as long as `longestName`. `number` is still shown
  // whole because it is the key, while `note` is cut to one line.
  expect([column('number')?.showoverflow, column('note')?.showoverflow]).toEqual([false, true])
})

it('keeps the keys of grids and columns when fields come, go or move, and gives each control one of its own', () => {
  // The record form and the list form come in a fixed order, so that the two versions can be
  // compared by position. The body has the fields reversed, so its columns change places
  // differently from those of the list.
  const files = (fields: ModelField[]) => {
    const model: DataModel = {
      ...{ code: 'guest', title: 'Guests', key: 'no', fields },
      bodies: [{ name: 'stays', title: 'Stays', fields: [...fields].reverse() }],
    }
    const file = { title: 'Guests', model: 'guest' }
    return [recordForm(model), listForm(sourceOf('guests', file, new Map([['guest', model]])))]
  }
  /** By grid and field; a link stands before the data that it shows, and is what people see. */
  const keysOf = (form: FormFile) => {
    const grids = controlsOf(form).filter(({ type }) => type === 'table')
    return grids.flatMap(({ key, name, cols = [] }) => [
      [name, key],
      ...cols
        .filter(({ visible, field }) => visible !== false && field)
        .map((column) => [`${name} ${column.field}`, column.key]),
    ])
  }
  const [no, city, cname] = ['no', 'city', 'cname'].map((name) => ({ ...text, name })) as [
    ModelField,
    ModelField,
    ModelField,
  ]
  // `cname` comes in at the front while `no` and `city` swap places: keys derived from a column's
  // position would change here.
  const before = files([no, city])
  const after = files([cname, city, no])
  // The later form may have more keys, but each earlier pair of name and key must still be among
  // them.
  for (const [place, form] of before.entries())
    expect(keysOf(after[place] as FormFile)).toEqual(expect.arrayContaining(keysOf(form)))
  // Stable keys alone could still collide, so they are also counted over all controls of each
  // form.
  for (const form of [...before, ...after]) {
    const keys = controlsOf(form).map(({ key }) => key)
    expect(new Set(keys).size).toBe(keys.length)
  }
})

it('lists what people can read: the next start names what a form names, and hides files, pictures and formatted texts', async () => {
  const names = ['ccode', 'proof', 'report', 'signed', 'month', 'rate', 'cplace']
  const { write, restart } = newFolder()
  write({
    'models/job.json': {
      ...{ title: 'Job', key: 'ccode' },
      fields: names.map((name) => ({
        name,
        title: name,
        type: { month: 'date', rate: 'number' }[name] ?? 'text',
      })),
    },
    'lists/jobs.json': { title: 'Jobs', model: 'job' },
    'company/menu.json': [
      {
        ...{ code: '1001', name: 'Work' },
        items: [{ code: 'jobs', name: 'Jobs', page: '#/show?formid=jobs' }],
      },
    ],
    'company/people.json': [{ code: 'ada', name: 'Ada', rights: 'user,designer' }],
  })
  // Reads the design as stored, so it shows what a start has written and not merely what
  // `listForm` would return.
  const columnsIn = (from: typeof db) => {
    const { design } = from.one<{ design: string }>("select design from forms where id = 'jobs'") ?? {}
    const list = (JSON.parse(String(design)) as FormFile['design']).list
    const { cols = [] } = [...walkControls(list)].find(({ type }) => type === 'table') ?? {}
    return cols.filter(({ visible }) => visible)
  }
  const shown = (from: typeof db) => fieldsOf(columnsIn(from))
  const first = await restart()
  expect(shown(first)).toEqual(names)
  // The record form goes by the code of the model, `job`, and the list by its own name, `jobs`.
  // Only the former is saved as a design, so the next start still makes the list anew.
  saveDesign(first, 'job', ({ list }) => {
    const types: Record<string, string> = { proof: 'upload', report: 'richtext' }
    for (const control of walkControls(list)) {
      control.type = types[control.field ?? ''] ?? control.type
      if (control.field === 'month') control.options = { datetype: 'month' }
      if (control.field === 'rate') control.options = { precision: 4 }
    }
    // A pad's script fills the field.
    list.push({ type: 'image', options: { field: 'signed' } })
    list.push({ type: 'select', field: 'cplace', options: { options: [{ value: 'b', label: 'Berlin' }] } })
  })
  const second = await restart()
  expect(shown(second)).toEqual(['ccode', 'month', 'rate', 'cplace'])
  // The last three of the four columns left, which skips `ccode`.
  const [month, rate, place] = columnsIn(second).slice(-3)
  expect([month?.viewformatter, rate?.viewformatter, place?.enumarr]).toEqual([
    'YYYY-MM',
    '#,###.0000',
    // Pages ask the form for them.
    [],
  ])
})

it('says nothing of its own that has no English line', () => {
  // The path is relative, so the tests have to run from the root of the project.
  const [english] = JSON.parse(readFileSync('server/company/standard/company/translations.json', 'utf8')) as {
    texts: Record<string, string>
  }[]
  // The titles in `loan` and in this list are English, so any Chinese word found below comes from
  // the code that makes the forms.
  const source = sourceOf('loans', { title: 'Loans', model: 'loan' }, new Map([['loan', loan]]))
  const said = [recordForm(loan), listForm(source), referenceForm(source)]
    .flatMap(controlsOf)
    .flatMap(({ title, text, label, options }) => [title, text, label, options?.placeholder])
    .filter((word) => /[\u4e00-\u9fff]/.test(String(word ?? '')))
  // Without this the last check would also pass if no words were found at all.
  expect(said.length).toBeGreaterThan(10)
  expect(said.filter((word) => !english?.texts[String(word)])).toEqual([])
})
