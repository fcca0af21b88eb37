import { rowsAt, titleRow } from '@/components/designer/panel/common-rows'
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
import { portalDateDefaults, portalDefaults } from './default-values'
import { inputRows } from './rows'

/** What inputs have alike on portal pages and on big screens. */

/** The rows that a type has in forms too. */
export const asInForms = (type: string, ...paths: string[]) => rowsAt(inputRows(type), ...paths)

export const titleRows: readonly PanelRow[] = [
  titleRow,
  { label: '标题颜色', path: 'options.labelcolor', editor: colour() },
]
export const titleSize: PanelRow = { label: '标题字体大小', path: 'options.labelfontsize', editor: number() }

export const fieldRow: PanelRow = {
  label: '绑定字段名',
  path: 'field',
  editor: text(),
  placeholder: '主数据集字段名',
}

/** The choices of a box to tick, by its own list of them. */
function ownChoices(target: Target): Choice[] {
  const listed = valueAt(target, 'options.options')
  return Array.isArray(listed) ? (listed as Target[]).map(({ value, label }) => [value, String(label)]) : []
}

const defaultValue = { label: '默认值', path: 'options.defaultValue' }

export const defaultRows = {
  any: { ...defaultValue, editor: select(portalDefaults, { free: true }) },
  date: { ...defaultValue, editor: select(portalDateDefaults, { free: true }) },
  switch: { ...defaultValue, editor: onOff() },
  checkbox: {
    ...defaultValue,
    editor: buttonsOf(ownChoices, { isMany: true }),
    when: off('options.bremote'),
  },
} satisfies Record<string, PanelRow>

/** The data set that choices come from, and its columns. */
export const sourceRows: readonly PanelRow[] = [
  { label: '数据源:', path: 'options.datasource', editor: dataSet() },
  ...asInForms('cascader', 'options.labelname', 'options.valuename'),
]
export const remoteRows = sourceRows.map((row) => ({ ...row, when: on('options.bremote') }))

export const choiceRows: readonly PanelRow[] = asInForms('select', 'options.options').map((row) => ({
  ...row,
  label: '选择项目',
}))
