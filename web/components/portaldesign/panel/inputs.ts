/*
 * Decides which property rows the panel offers for each type of input on a portal. The matrix is a
 * list of pairs, some types and the rows they get, and rowsIn turns it into the lookup that is
 * exported. A type can stand in many pairs and collects the rows of each, so moving a pair moves
 * its rows in the panel. Most rows are borrowed from the form panel through asInForms, by type and
 * path, so that both panels edit the same stored keys.
 */
import { allButOf, rowsIn, type InputMatrix } from '@/components/controlset/inputs/matrix'
import {
  asInForms,
  choiceRows,
  defaultRows,
  fieldRow,
  remoteRows,
  sourceRows,
  titleRows,
  titleSize,
} from '@/components/controlset/inputs/page-rows'
import { display, fixedName, spacing } from '@/components/designer/panel/common-rows'
import { off } from '@/components/designer/panel/conditions'
import { onOff } from '@/components/designer/panel/rows'

/**
 * as const keeps the names as literals, from which InputType is derived, so that a misspelt type
 * in the matrix does not compile.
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

type InputType = (typeof inputTypes)[number]

/**
 * Gives the types above except the ones named: allBut('upload') has 18 of the 19. A type added to
 * inputTypes therefore joins each of these lists by itself and has to be excluded where its rows
 * make no sense.
 */
const allBut = allButOf(inputTypes)

/** What has a width and a placeholder. */
const boxes = allBut('switch', 'slider', 'label', 'checkbox', 'radio', 'upload')
/**
 * These two also get the rows for showing the choices as buttons and for setting them inline,
 * which a select does not.
 */
const groups: readonly InputType[] = ['checkboxgroup', 'radiogroup']
/**
 * The types that pick from a list, fixed or remote. A single radio or checkbox stays out and gets
 * no rows for choices or a data source.
 */
const choices: readonly InputType[] = ['select', ...groups]
/**
 * Each of these has a row for its default further down, such as defaultRows.date for a date. They
 * are left out of the pair with defaultRows.any, or the panel would show two defaults for them.
 */
const ownDefaults = ['date', 'datetime', 'time', 'switch', 'checkbox'] as const

/** The properties of the inputs of portals in the order of the panel, and the types that have them. */
const matrix: InputMatrix<InputType> = [
  [inputTypes, [fixedName]],
  [allBut('label'), titleRows],
  [inputTypes, [titleSize]],
  [allBut('upload', 'label'), asInForms('text', 'isfilter')],
  [allBut('upload'), [fieldRow]],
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
      { ...fieldRow, when: off('options.multiple') },
    ],
  ],
  [inputTypes, [display, ...spacing]],
  [['richtext'], asInForms('richtext', 'options.height')],
  [boxes, asInForms('text', 'options.width')],

  [allBut(...ownDefaults, 'checkboxgroup', 'radio', 'radiogroup', 'upload', 'label'), [defaultRows.any]],
  [['time'], asInForms('time', 'options.defaultValue')],
  [['datetime'], asInForms('datetime', 'options.defaultValue')],
  [['date'], [defaultRows.date]],
  [['switch'], [defaultRows.switch]],
  [['checkbox'], [defaultRows.checkbox]],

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

  [['cascader'], sourceRows],
  [groups, asInForms('radiogroup', 'options.asbutton')],
  [choices, asInForms('select', 'options.bremote')],
  [choices, choiceRows],
  [choices, remoteRows],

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
export const portalInputRows = rowsIn(matrix)
