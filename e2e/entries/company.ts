/*
 * Turns the palette of form controls and the edit types of grid columns into the files of a small
 * company to test with. Two lists, `inputs` and `cellColumns`, are built when the module loads,
 * and the entry model, its two forms and the first record derive from them, so field names and
 * order agree. The same inputs stand in the head, in cards and as filters of the list.
 * `makeCompany` hands the files to `writeCompany`, while `fieldsIn` and `fieldOf` answer from the
 * same lists, with what `meaning.ts` needs to compare a shown text with a stored value.
 */
import type { ControlDescriptor, GridColumn } from '@common/design'
import type { EditType } from '@common/fields/input-kinds'
import { formPalette } from '@/components/controls'
import { columnValueRows } from '@/components/formitem/controls/table/design/column-value-rows'
import { formRenderers } from '@/components/formitem/form-renderers'
import type { ModelField } from '../../server/company/model'
import type { Place } from './boxes'
import type { Codes } from './meaning'
import { gridFor } from '../../server/designing/field-controls'
import { toolbar, writeCompany } from '../own-company'

/** A field and the input that edits it. */
export interface Entry {
  /**
   * Tells how the value is stored, and so how a box is read and compared.
   */
  field: ModelField
  control: ControlDescriptor
}

/**
 * Two codes and one name contain commas, which also separate the codes of a list. `meaning.ts`
 * therefore splits both sides at commas and sorts the pieces before it compares them. It splits
 * shown texts at “、”, so no name may contain that.
 */
const choices = [
  { code: '1', name: 'Day, short' },
  { code: '10,5', name: '合格' },
  { code: 'Acme, Inc.', name: 'Überland' },
]
/**
 * `codesOf` recognises this very array by identity, so variants have to refer to it and not to a
 * copy.
 */
const choiceOptions = choices.map(({ code, name }) => ({ value: code, label: name }))
const codes = Object.fromEntries(choices.map(({ code, name }) => [name, code]))

/**
 * `model` changes the field, the rest changes the control. An empty variant leaves the control as
 * offered.
 */
type Variant = Partial<ControlDescriptor> & { model?: Partial<ModelField> }

/** What controls need to be of use, and the settings that change how they read and write; others stand as they are offered. */
const variants: Partial<Record<string, Variant[]>> = {
  number: [
    { model: { precision: 2 }, options: { step: 0.05, defaultValue: '' } },
    { model: { precision: 0 }, options: { defaultValue: '', min: 2, max: 50 } },
  ],
  date: [{}, { options: { viewtype: 'month' } }],
  time: [{}, { options: { timeformat: 'HH:mm:ss' } }],
  select: [{ options: { options: choiceOptions } }, { options: { options: choiceOptions, multiple: true } }],
  radiogroup: [{ options: { options: choiceOptions } }],
  checkboxgroup: [{ options: { options: choiceOptions, defaultValue: '' } }],
  cascader: [{ options: { datasource: 'regions' } }],
  transfer: [{ datasource: 'regions', ckey: 'value', clabel: 'label', height: 100 }],
  richtext: [{ options: { height: '100px' } }],
  coder: [{ height: '80px' }],
  // In the head a script takes the second one back.
  switch: [{}, {}],
  refer: [
    {
      options: {
        refertype: 'place',
        referformid: 'form_refer_place',
        referfield: 'code',
        retfield: 'refer',
        keyfield: 'code',
        autorefer: true,
        autocheck: true,
      },
    },
  ],
}

/** Of the fields that other types edit: texts. */
const fieldTypes: Partial<Record<string, ModelField['type']>> = {
  number: 'number',
  slider: 'number',
  rate: 'number',
  progress: 'number',
  checkbox: 'flag',
  switch: 'flag',
  date: 'date',
  datetime: 'datetime',
  checkboxgroup: 'list',
}

/** All inputs of the palette that keep a value in a record. */
const inputs: readonly Entry[] = formPalette.groups.flatMap(({ entries }) =>
  typeof entries === 'function' ? [] : entries.flatMap(entriesFor),
)

/**
 * Called while `inputs` is being built, so `variants` and `fieldTypes` have to be declared above
 * that. Gives one entry for each variant, or a single unchanged one for a type without variants.
 */
function entriesFor(offered: ControlDescriptor): Entry[] {
  const { type = '' } = offered
  // What has no renderer of its own yields no entry.
  if (!formRenderers.find(type).value) return []
  return (variants[type] ?? [{}]).map(({ model, ...settings }, place) => {
    // The first variant keeps the bare type and the next gets a number from 2: `number`,
    // `number2`. The script for `data.switch2` relies on this, and so does the walker, which picks
    // its words by the beginning of the name.
    const name = place ? `${type}${place + 1}` : type
    const field: ModelField = { name, title: name, type: fieldTypes[type] ?? 'text', ...model }
    // The names come last, so neither the offered control nor a variant can replace them.
    const control = { ...offered, ...settings, name, title: name, field: name }
    // Options are merged one level deep: a variant that sets only `min` and `max` keeps the other
    // offered options, and the list of choices stays the same array.
    return { field, control: { ...control, options: { ...offered.options, ...settings.options } } }
  })
}

/** All inputs side by side, each marked by its field so that it is found. */
const inputsIn = (place: string, more?: Partial<ControlDescriptor>): ControlDescriptor => ({
  type: 'layout',
  key: place,
  gutter: 8,
  cols: [0, 1, 2, 3].map((column) => ({
    span: 6,
    items: inputs
      .filter((_input, index) => index % 4 === column)
      .map(({ control }) => {
        // The same inputs stand in several places, so key and name take the place as prefix, such
        // as `head_number` and `line_number`. `field` stays `number` in both.
        const name = `${place}_${control.field ?? ''}`
        // The page script finds an input by the class `entry` followed directly by the field name,
        // so their order matters. `more` comes last and can override what precedes it.
        return { ...control, key: name, name, usercssname: `entry ${control.field ?? ''}`, ...more }
      }),
  })),
})

/**
 * Overrides the plain text field that `columnFor` starts from; types that are missing here stay
 * texts.
 */
const cellFields: Partial<Record<string, Partial<ModelField>>> = {
  number: { type: 'number', precision: 2 },
  date: { type: 'date' },
  datetime: { type: 'datetime' },
  // With the day.
  time: { type: 'datetime' },
  checkbox: { type: 'flag' },
  select: { choices },
  radio: { choices },
  refer: { refer: { type: 'place', from: 'code', to: 'refer' } },
}

/** Columns for all kinds of cells that a grid offers. */
export const cellColumns = columnValueRows
  .flatMap(
    ({ path, editor }) =>
      (path === 'edittype' && editor && 'choices' in editor ? editor.choices : []) as unknown as [string][],
  )
  .flatMap(([type]) => (type && type !== 'image' ? columnFor(type) : []))

/**
 * Lets `gridFor` build a grid of this one field and takes its only column, then sets the edit
 * type, so that the cell is edited by the kind asked for and not by one derived from the field.
 */
function columnFor(type: string): { field: ModelField; column: GridColumn } {
  const field: ModelField = { name: type, title: type, type: 'text', ...cellFields[type] }
  const { cols } = gridFor({ title: 'Cells', datasource: 'cells', fields: [field], model: 'entry' })
  return { field, column: { ...(cols as GridColumn[])[0], edittype: type as EditType } }
}

/**
 * Keeps the order of the columns. The page script finds a cell by the position of its name in the
 * list it is given, so names and columns must not be sorted apart.
 */
const cells = cellColumns.map(({ field }) => field)

/**
 * The value `1` occurs under both regions, so a cascader's choice is clear only as a path:
 * `["n","1"]` is One, `["s","1"]` is Another.
 */
const regions = [
  {
    value: 'n',
    label: 'North',
    children: [
      { value: '1', label: 'One' },
      { value: '2', label: 'Two' },
    ],
  },
  { value: 's', label: 'South', children: [{ value: '1', label: 'Another' }] },
]

/** What the first record holds, by the type of its controls; others hold a text. */
const firstValues: Partial<Record<string, string | number>> = {
  ...{ number: 8, slider: 40, rate: 3, progress: 40, checkbox: 1, switch: 0, color: '#a1b2c3', refer: '10' },
  ...{ date: '2027-01-01', datetime: '2027-01-05 09:05:00', time: '09:05:00', richtext: '<p>abc</p>' },
  ...{
    select: '10,5',
    radiogroup: 'Acme, Inc.',
    checkboxgroup: '1,Acme, Inc.',
    transfer: 's',
    cascader: '["n","1"]',
  },
}
/** Of the record that is there from the start. */
export const firstKey = 'entry-1'
/**
 * Values go by control type, so `number` and `number2` both hold 8, which also lies within the
 * limits 2 to 50 of the second. `??` keeps the 0 of a switch, where `||` would put a text.
 */
const firstRecord = {
  keyid: firstKey,
  number_of_record: 'E1',
  ...Object.fromEntries(
    inputs.map(({ field, control }) => [field.name, firstValues[control.type ?? ''] ?? 'abc']),
  ),
}

/**
 * Names tie these files to the page script: `entry_list` makes it read the filters instead of the
 * data, and `cards` and `cells` are both bodies of the model and sources in the form. The head has
 * to precede the cards, because the script takes the first element of a field as the head's and
 * the following ones as cards, line by line.
 */
const files = {
  'company/people.json': [{ code: 'bo', name: 'Bo', rights: 'user' }],
  'models/place.json': {
    title: 'Places',
    key: 'code',
    fields: [{ name: 'code', title: 'Code', type: 'text' }],
  },
  'rows/place.json': [{ code: '1' }, { code: '10' }, { code: 'D1' }],
  'rows/entry.json': [firstRecord],
  'refers/place.json': { title: 'Places', model: 'place' },
  'models/entry.json': {
    title: 'Entries',
    key: 'number_of_record',
    numbering: { prefix: 'E', digits: 4 },
    fields: [
      { name: 'number_of_record', title: 'Number', type: 'text' },
      ...inputs.map(({ field }) => field),
    ],
    bodies: [
      { name: 'cards', title: 'Cards', fields: inputs.map(({ field }) => field) },
      { name: 'cells', title: 'Cells', fields: cells },
    ],
  },
  'forms/entry_list.json': {
    title: 'All entries',
    datasets: [{ kind: 'script', code: 'regions', script: `return ${JSON.stringify(regions)}` }],
    design: { form: { checklogin: 1 }, list: [inputsIn('filters', { isfilter: 1 })] },
  },
  'forms/entry.json': {
    title: 'Entries',
    datasets: [
      { kind: 'datamodel', code: 'entry', model: 'entry' },
      { kind: 'script', code: 'regions', script: `return ${JSON.stringify(regions)}` },
    ],
    design: {
      form: {
        checklogin: 1,
        watchs: [
          { field: 'data.switch2', code: "if (newvalue === '1') this.data.switch2 = '0'" },
          { field: 'data.slider', code: 'this.data.progress = newvalue' },
        ],
      },
      list: [
        toolbar(
          2,
          ['新增', 'add'],
          ['修改', 'edit'],
          ['保存', 'save'],
          ['放弃', 'giveup'],
          ['复制', 'copy', 'await this.form.copyVoucher(this.form.data.keyid)'],
          ['Line', 'custom', "this.form.data.cards.push({}); await this.form.addRow('cells', 1)"],
        ),
        inputsIn('head'),
        {
          type: 'card',
          key: 'cards',
          name: 'cards',
          title: 'Cards',
          datasource: 'cards',
          databind: 1,
          visible: true,
          cols: [inputsIn('line')],
        },
        {
          ...gridFor({ title: 'Cells', datasource: 'cells', fields: cells, model: 'entry' }),
          key: 'cells',
          name: 'cells',
          usercssname: 'cells',
          visible: true,
          cols: cellColumns.map(({ column }) => column),
        },
      ],
    },
  },
}

/** What the choices of a field are stored as, by how they are shown. */
function codesOf({ type, options }: ControlDescriptor): Codes | undefined {
  const { options: own } = options ?? {}
  if (Array.isArray(own) && own === choiceOptions) return codes
  // Only the upper level can be moved, so this gives North as `n` and South as `s`.
  if (type === 'transfer') return Object.fromEntries(regions.map(({ value, label }) => [label, value]))
  if (type !== 'cascader') return undefined
  // A path is shown as “North / One” and stored as the JSON text `["n","1"]`, so the whole text
  // serves as the code.
  const paths = regions.flatMap(({ value, label, children }) =>
    children.map((child) => [`${label} / ${child.label}`, JSON.stringify([value, child.value])]),
  )
  return Object.fromEntries(paths)
}

/** What there is to know of a field in order to understand its box. */
export function fieldOf(place: Place, name: string): { field: ModelField; type?: string; codes?: Codes } {
  // Cells and inputs share names such as `number` but differ in their fields, so the place decides
  // which list is searched first.
  const cell = place === 'cells' && cells.find((field) => field.name === name)
  // Without a control type, the special treatment of rates, code or rich text in `meaning.ts`
  // doesn't apply to cells. Codes come along only where the field has choices.
  if (cell) return { field: cell, codes: cell.choices && codes }
  const input = inputs.find(({ field }) => field.name === name)
  if (!input) throw new Error(`No input is called ${name}`)
  return { field: input.field, type: input.control.type, codes: codesOf(input.control) }
}

/** The names of the fields that stand there. */
export const fieldsIn = (place: Place): string[] =>
  (place === 'cells' ? cells : inputs.map(({ field }) => field)).map(({ name }) => name)

export const makeCompany = (): string => writeCompany(files)
