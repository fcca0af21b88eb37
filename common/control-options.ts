/**
 * The settings with which controls begin, by their type: what the palette offers and what the fields of a data model
 * become. Plain data that many share, so whoever makes a control of it takes a copy.
 */

/** What all that is entered has in common. */
const entry = {
  labelcolor: '',
  labelfontsize: '14',
  defaultValue: '',
  required: false,
  disabled: false,
  locked: false,
}

/** What inputs have in common. */
const input = {
  ...entry,
  width: '100%',
  placeholder: '',
  breadonly: false,
  datafield: '',
  autosize: false,
  showpwd: false,
  rows: 1,
}

/** What controls with choices have in common. */
const choice = {
  ...entry,
  inline: true,
  showLabel: false,
  options: choicesUpTo(1),
  width: '',
  remote: false,
  remoteOptions: [],
  props: { value: 'value', label: 'label' },
  remoteFunc: '',
}

function choicesUpTo(count: number): { value: string; label: string }[] {
  return Array.from({ length: count }, (_, index) => `Option ${index + 1}`).map((text) => ({
    value: text,
    label: text,
  }))
}

export function without<Settings extends object, Name extends keyof Settings>(
  settings: Settings,
  ...names: Name[]
): Omit<Settings, Name> {
  const left = { ...settings }
  for (const name of names) delete left[name]
  return left
}

export const controlOptions = {
  text: { ...input },
  textarea: { ...input, rows: 3 },
  color: { ...input },
  progress: { ...input, width: 126, strokewidth: 6 },
  richtext: { ...without(input, 'showpwd', 'rows'), height: '200px' },
  number: {
    ...without(input, 'placeholder', 'rows'),
    width: '',
    defaultValue: 0,
    min: '',
    max: '',
    step: 1,
    precision: 2,
  },
  date: { ...input, viewtype: '', dataType: 'string' },
  time: { ...without(input, 'rows'), dataType: 'string' },
  datetime: { ...without(input, 'rows'), dataType: 'string' },
  cascader: {
    ...without(input, 'datafield', 'showpwd', 'rows'),
    valuename: 'value',
    labelname: 'label',
    childrenname: 'children',
    multiple: false,
    emitPath: true,
    dataType: 'string',
  },
  refer: {
    ...without(input, 'datafield', 'showpwd', 'rows'),
    refertype: '',
    retfield: '',
    opentype: 'dialog',
    autorefer: true,
    dialogwidth: '60%',
    dialogheight: '500px',
    referfield: '',
    referformid: '',
  },
  radiogroup: { ...choice, inline: false, options: choicesUpTo(3) },
  checkbox: { ...choice, defaultValue: '0', trueval: '1', falseval: '0' },
  checkboxgroup: { ...choice, defaultValue: [], truelabel: '是', falselabel: '否' },
  select: {
    ...without(choice, 'inline'),
    options: choicesUpTo(3),
    remotesearch: false,
    multiple: false,
    clearable: false,
    filterable: false,
    placeholder: '',
    labelname: '',
    valuename: '',
    bremote: false,
    datasource: '',
  },
  switch: { ...entry, trueval: '1', falseval: '0', defaultValue: '0' },
  rate: { ...entry, defaultValue: null, max: 5, datafield: '', allowHalf: false },
  slider: { ...entry, defaultValue: 0, min: 0, max: 100, step: 1, showInput: false, range: false, width: '' },
  upload: {
    disabled: false,
    multiple: true,
    width: 100,
    height: 100,
    classcode: '01',
    classname: '附件',
    listtype: '',
  },
} satisfies Record<string, Record<string, unknown>>

/** People tick rows by it, such as those to delete. */
export const selectionColumn = { coltype: 'selection', label: '', width: 44, visible: true }

/** A grid column as the catalogue's grid and the grids of data sets have it, but for `field` and `label`. */
export const gridColumnDefaults = {
  parentlabel: '',
  width: 100,
  fixed: '',
  showoverflow: false,
  editable: false,
  edittype: '',
  textlength: 100,
  allownull: true,
  viewtype: 'text',
  coltype: '',
  columnkey: '',
  prop: '',
  autosum: false,
  renderheader: '',
  sortable: false,
  resizable: true,
  formatter: '',
  align: 'center',
  headeralign: 'center',
  options: { custom: [] },
  visible: true,
}

/** The settings of a column's cell editor: `options.options` of the column. */
export const cellEditorOptions = {
  required: false,
  defaultValue: 0,
  min: '',
  max: '',
  step: 1,
  disabled: false,
  csstype: 'primary',
  viewtype: 'date',
  truelabel: '是',
  falselabel: '否',
  breadonly: true,
  datafield: '',
  autosize: false,
  locked: false,
  showpwd: false,
  options: [],
  precision: 2,
}

/** What a table is called that its designer has not named. */
export const untitledTable = '表格'

/** A grid as the palette offers it, but for `title`, `datasource` and `cols`. */
export const tableDefaults = {
  type: 'table',
  name: 'table',
  visible: true,
  minheight: '400px',
  height: '200px',
  pagesize: 100,
  pagetype: 'remote',
  isrefer: false,
  stripe: true,
  border: true,
  size: 'medium',
  showheader: true,
  highlightrow: true,
  showsummary: true,
  rowkey: '行数据Key',
  valuechanged: '',
  beforeaddrow: '',
  beforedelrow: '',
  renderheader: '',
  formatter: '',
  mobiletype: 'template',
  rowtemplate: '',
}
