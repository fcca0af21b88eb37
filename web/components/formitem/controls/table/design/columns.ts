import { isBlank } from '@common/blank'
import { cellEditorOptions } from '@common/control-options'
import { isOn } from '@common/design'
import type { Panel } from '@/components/designer/panel/panel'
import type { PanelRow, Target } from '@/components/designer/panel/rows'
import { copyObject, textOf } from '@/lib/format/text'
import { columnRows } from './column-rows'

const columnsOf = ({ config }: Panel) => (config.cols ?? []) as Target[]

/** What the column and its editor have in common. */
const commonOptions: Target = copyObject(cellEditorOptions)
for (const name of ['csstype', 'options']) delete commonOptions[name]

const newColumn = {
  label: '',
  width: 100,
  fixed: '',
  showoverflow: false,
  coltype: '',
  columnkey: '',
  prop: '',
  renderheader: '',
  sortable: false,
  resizable: true,
  formatter: '',
  align: 'center',
  headeralign: 'center',
  visible: true,
  options: { ...commonOptions, options: { ...commonOptions, options: [] } },
}

/** Columns of data sets and older designs bring no settings for their editor, or only some. */
function completeSettings(column: Target): void {
  column.options ??= {}
  const options = column.options as Target
  options.options ??= {}
  const settings = options.options as Target
  const missing = 'viewtype' in settings ? { options: [] } : copyObject(cellEditorOptions)
  for (const [name, value] of Object.entries(missing)) settings[name] ??= value
}

function faultIn({ formula, formulafields, coltype, islink, linkbtnname }: Target): string | undefined {
  if (Array.isArray(formulafields) && formulafields.length && isBlank(formula)) return '关联计算公式未填写'
  const isUnnamed = coltype === 'link' && !isOn(islink) && isBlank(linkbtnname)
  return isUnnamed ? '虚拟按钮名称未填写' : undefined
}

/** Edits a copy of a column; without an index a new one is added. */
export function openTableColumnWin(panel: Panel, index = -1, rows: readonly PanelRow[] = columnRows): void {
  const stored = columnsOf(panel)[index]
  if (stored) completeSettings(stored)
  panel.openEntry({
    title: '添加列',
    width: '70%',
    growing: true,
    entry: { enumarr: [], isflex: false, ...copyObject(stored ?? newColumn) },
    isCopy: true,
    rows,
    fault: faultIn,
    keep(entry) {
      const column = copyObject(entry)
      // Only columns with data stand below a common header.
      if (column.coltype && column.coltype !== 'link') column.parentlabel = ''
      const columns = columnsOf(panel)
      panel.edit(
        panel.config,
        'cols',
        stored
          ? columns.map((other, place) => (place === index ? column : other))
          : [...columns, { ...column, key: Date.now() }],
      )
    },
  })
}

/** Brings in what the data set has gained, hidden at first, and takes out what it has lost. */
export function refreshCols(panel: Panel): void {
  const source = panel.datasource.find(
    ({ type, sourcecode }) =>
      sourcecode === panel.config.datasource && ['vobody', 'datalist', 'refer'].includes(type),
  )
  // A data set that could not be read has no fields.
  if (!source?.cols.length) return
  const columns = columnsOf(panel)
  const known = new Set(columns.map(({ field }) => field))
  const offered = new Set<unknown>(source.cols.map(({ field }) => field))
  const kept = columns.filter(({ coltype, field }) => coltype || offered.has(field))
  const added = source.cols.filter(({ key, field }) => !isBlank(key) && !known.has(field))
  if (!added.length && kept.length === columns.length) return
  const hidden = added.map((column) => ({ ...copyObject(column), visible: false }))
  panel.edit(panel.config, 'cols', [...kept, ...hidden])
}

/** A phone's card has one title. */
export function setMobileTitle(column: Target, panel: Panel): void {
  if (!isOn(column.btitle)) return
  for (const other of columnsOf(panel)) {
    if (other.field !== column.field && isOn(other.btitle)) panel.edit(other, 'btitle', false)
  }
}

export const columnTitle = ({ label }: Target) => textOf(label) || '-'
