/*
 * Decides which rows the property panel shows for an input of a portal. One matrix pairs lists of
 * types with rows, and `portalInputRows` walks it from top to bottom, joining the rows of each
 * entry that names the type. So moving an entry moves its rows on the panel. Many rows are taken
 * by path from those that forms use, some with another label or condition, and the rest are
 * written here.
 */
import { portalDateDefaults, portalDefaults } from '@/components/controlset/inputs/default-values'
import { inputRows } from '@/components/controlset/inputs/rows'
import { display, fixedName, rowsAt, spacing, titleRow } from '@/components/designer/panel/common-rows'
import { off, on, valueAt } from '@/components/designer/panel/conditions'
import {
  buttonsOf,
  colour,
  dataSet,
  number,
  onOff,
  select,
  text,
  type Choice,
  type PanelRow,
  type Target,
} from '@/components/designer/panel/rows'

/**
 * A type added here joins each `allBut` list that doesn't name it, and so gets a width and a
 * placeholder through `boxes` unless it is left out there.
 */
const inputTypes = [
  'text',
  'refer',
  'textarea',
  'number',
  'date',
  'datetime',
  'time',
  'radio',
  'radiogroup',
  'checkbox',
  'checkboxgroup',
  'select',
  'switch',
  'slider',
  'label',
  'cascader',
  'upload',
  'richtext',
  'rate',
] as const

/**
 * Made from the list above, so a misspelt type in the matrix doesn't compile.
 */
type InputType = (typeof inputTypes)[number]

/**
 * Names the exceptions instead of the members: `allBut('upload')` gives 18 of the 19 types, in the
 * order of the list.
 */
const allBut = (...types: InputType[]) => inputTypes.filter((type) => !types.includes(type))

/** What has a width and a placeholder. */
const boxes = allBut('switch', 'slider', 'label', 'checkbox', 'radio', 'upload')
/**
 * Both are in `boxes` and `choices` too, so a group collects rows from entries under all three
 * names.
 */
const groups: readonly InputType[] = ['checkboxgroup', 'radiogroup']
/**
 * These take their choices from a list of their own or from a data set, and `options.bremote`
 * picks which. The cascader isn't among them: it gets the data set rows without that condition.
 */
const choices: readonly InputType[] = ['select', ...groups]
/**
 * Kept out of the general row for default values, because each has an entry of its own further
 * down. A type taken off this list would show two such rows, and one added without its own entry
 * would show none.
 */
const ownDefaults = ['date', 'datetime', 'time', 'switch', 'checkbox'] as const

/** The rows that a type has in forms too. */
const asInForms = (type: InputType, ...paths: string[]) => rowsAt(inputRows(type), ...paths)

/**
 * Upload gets a copy of this row that depends on `options.multiple` being off; the other types get
 * it as it is.
 */
const field: PanelRow = { label: '绑定字段名', path: 'field', editor: text(), placeholder: '主数据集字段名' }
/**
 * Has no editor: each entry that spreads it adds the one that suits its types, such as a switch or
 * a list that also takes free text.
 */
const defaultValue = { label: '默认值', path: 'options.defaultValue' }

/** The data set that choices come from, and its columns. */
const remoteRows: readonly PanelRow[] = [
  { label: '数据源:', path: 'options.datasource', editor: dataSet() },
  ...asInForms('cascader', 'options.labelname', 'options.valuename'),
]

/** The choices of a box to tick, by its own list of them. */
function ownChoices(target: Target): Choice[] {
  const listed = valueAt(target, 'options.options')
  // Anything but an array, such as a list not stored yet, gives no choices. Values keep their
  // stored type and only labels become strings: `{ value: 1, label: 2 }` gives `[1, '2']`.
  return Array.isArray(listed) ? (listed as Target[]).map(({ value, label }) => [value, String(label)]) : []
}

/** The properties of the inputs of portals in the order of the panel, and the types that have them. */
const matrix: readonly (readonly [types: readonly InputType[], rows: readonly PanelRow[]])[] = [
  [inputTypes, [fixedName]],
  [allBut('label'), [titleRow, { label: '标题颜色', path: 'options.labelcolor', editor: colour() }]],
  [inputTypes, [{ label: '标题字体大小', path: 'options.labelfontsize', editor: number() }]],
  [allBut('upload', 'label'), asInForms('text', 'isfilter')],
  [allBut('upload'), [field]],
  [['date'], asInForms('date', 'options.datetype')],
  [['date', 'datetime', 'number'], asInForms('date', 'options.formatter')],
  [
    ['refer'],
    asInForms(
      'refer',
      'options.autorefer',
      'options.autocheck',
      'options.referformid',
      'options.refertype',
      'options.keyfield',
      'options.referfield',
      'options.retfield',
      'options.dialogwidth',
      'options.dialogheight',
    ),
  ],
  [
    ['upload'],
    [
      ...asInForms('upload', 'options.autocompress', 'options.autocompresslevel', 'options.accept'),
      { label: '多文件上传', path: 'options.multiple', editor: onOff() },
      { ...field, when: off('options.multiple') },
    ],
  ],
  [inputTypes, [display, ...spacing]],
  [['richtext'], asInForms('richtext', 'options.height')],
  [boxes, asInForms('text', 'options.width')],

  [
    allBut(...ownDefaults, 'checkboxgroup', 'radio', 'radiogroup', 'upload', 'label'),
    [{ ...defaultValue, editor: select(portalDefaults, { free: true }) }],
  ],
  [['time'], asInForms('time', 'options.defaultValue')],
  [['datetime'], asInForms('datetime', 'options.defaultValue')],
  [['date'], [{ ...defaultValue, editor: select(portalDateDefaults, { free: true }) }]],
  [['switch'], [{ ...defaultValue, editor: onOff() }]],
  [
    ['checkbox'],
    [{ ...defaultValue, editor: buttonsOf(ownChoices, { isMany: true }), when: off('options.bremote') }],
  ],

  [
    ['label'],
    asInForms(
      'label',
      'options.blink',
      'options.csstype',
      'textalign',
      'options.formatter',
      'options.enumarr',
      'options.displaytext',
      'fontcolor',
      'fontweight',
      'fontsize',
    ),
  ],

  [['cascader'], remoteRows],
  [groups, asInForms('radiogroup', 'options.asbutton')],
  [choices, asInForms('select', 'options.bremote')],
  [choices, asInForms('select', 'options.options').map((row) => ({ ...row, label: '选择项目' }))],
  [choices, remoteRows.map((row) => ({ ...row, when: on('options.bremote') }))],

  [boxes, asInForms('text', 'options.placeholder')],
  [['upload'], asInForms('upload', 'options.width', 'options.height')],
  [['text'], asInForms('text', 'options.multiline', 'options.rows')],
  [['select'], asInForms('select', 'options.multiple')],
  [inputTypes, asInForms('text', 'options.disabled')],
  [boxes.filter((type) => type !== 'cascader'), asInForms('text', 'options.breadonly')],
  [groups, asInForms('radiogroup', 'options.inline')],
  [['textarea'], asInForms('textarea', 'options.autosize')],
  [allBut('upload'), asInForms('text', 'options.locked', 'options.required')],
  [['text', 'refer', 'textarea'], asInForms('text', 'options.showpwd')],
  [['textarea'], asInForms('textarea', 'options.rows')],
  [['number'], asInForms('number', 'options.max', 'options.min', 'options.controls')],
]

/** The properties of an input; none for any other type. */
export const portalInputRows = (type: string): readonly PanelRow[] =>
  matrix.flatMap(([types, rows]) => (types.some((one) => one === type) ? rows : []))
