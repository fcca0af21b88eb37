/*
 * Builds the property rows for the inputs of big screens out of a matrix that pairs input types
 * with rows. A type collects its rows from each line that names it, and the order of the lines is
 * the order in the panel. That is why some types appear in several lines: a row has to be placed
 * where it is shown, not where its type is first mentioned. Many rows are taken by path from the
 * form designer, so their labels and editors are not repeated here. The finished matrix becomes
 * the exported lookup.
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
import { display, spacing } from '@/components/designer/panel/common-rows'

/**
 * The literal types are kept, so a misspelt type in the matrix fails the type check. A type that
 * is missing here gets no rows.
 */
const inputTypes = [
  'text',
  'refer',
  'textarea',
  'number',
  'date',
  'datetime',
  'time',
  'radiogroup',
  'checkbox',
  'checkboxgroup',
  'select',
  'switch',
  'slider',
  'cascader',
  'rate',
] as const

type InputType = (typeof inputTypes)[number]

/**
 * Bound to the whole list, so the calls below name just the exceptions.
 */
const allBut = allButOf(inputTypes)

/** What has a width and a placeholder. */
const boxes = allBut('switch', 'slider', 'checkbox', 'rate')
/**
 * These two show their items side by side, so they alone get the button and inline rows; a select
 * does not.
 */
const groups: readonly InputType[] = ['radiogroup', 'checkboxgroup']
/**
 * The cascader is left out: its source rows come from a line of its own, without the switch for a
 * remote source.
 */
const choices: readonly InputType[] = ['select', ...groups]

/** The properties of the inputs of big screens in the order of the panel, and the types that have them. */
const matrix: InputMatrix<InputType> = [
  [inputTypes, [...titleRows, titleSize, ...asInForms('text', 'isfilter'), fieldRow]],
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
    ),
  ],
  [inputTypes, [display, ...spacing]],
  [boxes, asInForms('text', 'options.width')],

  [['text', 'refer', 'textarea', 'number', 'select', 'slider', 'cascader'], [defaultRows.any]],
  [['time'], asInForms('time', 'options.defaultValue')],
  [['datetime'], asInForms('datetime', 'options.defaultValue')],
  [['date'], [defaultRows.date, ...asInForms('date', 'options.datetype')]],
  [['date', 'datetime', 'number'], asInForms('date', 'options.formatter')],
  [['switch'], [defaultRows.switch]],
  [['checkbox'], [defaultRows.checkbox]],

  [['cascader'], sourceRows],
  [
    ['cascader'],
    asInForms('cascader', 'options.childrenname', 'options.multisel', 'options.collapse', 'options.ispanel'),
  ],
  [groups, asInForms('radiogroup', 'options.asbutton')],
  [choices, asInForms('select', 'options.bremote')],
  [choices, choiceRows],
  [choices, remoteRows],

  [boxes, asInForms('text', 'options.placeholder')],
  [['text'], asInForms('text', 'options.multiline', 'options.rows')],
  [['select'], asInForms('select', 'options.multiple')],
  [inputTypes, asInForms('text', 'options.disabled')],
  [boxes.filter((type) => type !== 'cascader'), asInForms('text', 'options.breadonly')],
  [groups, asInForms('radiogroup', 'options.inline')],
  [['textarea'], asInForms('textarea', 'options.autosize')],
  [inputTypes, asInForms('text', 'options.locked', 'options.required')],
  [['text', 'refer', 'textarea'], asInForms('text', 'options.showpwd')],
  [['textarea'], asInForms('textarea', 'options.rows')],
  [['number'], asInForms('number', 'options.max', 'options.min')],
]

/** The properties of an input; none for any other type. */
export const screenInputRows = rowsIn(matrix)
