import type { DataSourceField } from '@/components/designer/core/data-source'
import type { Panel } from '@/components/designer/panel/panel'
import { select, type Editor } from '@/components/designer/panel/rows'
import { unstoredColumn } from '@/components/designer/panel/unstored-warnings'

/** What the data set of the selected grid offers. */
const gridFields = (panel: Panel): readonly DataSourceField[] => panel.fieldsOf(panel.config.datasource)

const choicesBy = (text: (field: string, label: string) => string) => (panel: Panel) =>
  gridFields(panel).map(({ field = '', label }) => [field, label ? text(field, label) : field] as const)

/** Fields by their titles, with the code behind them. */
const codedFields = choicesBy((field, label) => `${label}[${field}]`)

/** The other way round. */
const slashedFields = choicesBy((field, label) => `${field}/${label}`)

const titledFields = choicesBy((_field, label) => label)

const isFree = { free: true, clearable: true }
export const codedField = (): Editor => select((_target, panel) => codedFields(panel), isFree)
/** The same for the field that a column holds. */
export const columnField = (): Editor =>
  select((_target, panel) => codedFields(panel), { ...isFree, warning: unstoredColumn })
export const slashedField = (): Editor => select((_target, panel) => slashedFields(panel), isFree)
export const titledField = (): Editor => select((_target, panel) => titledFields(panel), isFree)
