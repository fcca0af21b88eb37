/*
 * Gives the select columns of a table their choices from the data model. First, columns whose
 * field is a list become selects of several choices, without any request. Then the choices of
 * select columns with the target "vo" are fetched side by side. Both steps write into the columns
 * of `config`, so the order counts: the second picks its columns by what the first has made of
 * them.
 */
import type { GridColumn } from '@common/design'
import { fieldOf } from '@common/fields/field'
import { inputKinds } from '@common/fields/input-kinds'
import { parseRecord } from '@common/record-text'
import type { FieldChoice } from '@common/wire/form'
import { asMarkup } from '@/kit/escape'
import { textOf } from '@/lib/format/text'
import { toast } from '@/lib/messages'
import { failureText } from '@/lib/request/failure'
import { accepted, callOperation } from '@/lib/request/operation'
import type { Grid, GridFeature } from '../grid'

export interface ModelChoices {
  /** Asks for the choices of columns whose data model lists them. The table stands meanwhile. */
  loadChoices(): Promise<void>
}

/** Columns of fields that hold several choices offer them all, though most designs take them for plain texts. */
function offerSeveral({ config, rowSource, isRecordBody }: Grid): void {
  // Without a record body no field has a known type, so no column is changed.
  const items = isRecordBody ? rowSource?.items : undefined
  for (const column of config.cols) {
    const { enumarr, field = '' } = column
    const { input, settings: own } = fieldOf(column)
    const isText = input === inputKinds.text
    if (items?.[field]?.type !== 'list' || !(isText || input === inputKinds.select)) continue
    const names = Array.isArray(enumarr) ? (enumarr as { name: string; code: unknown }[]) : []
    const named = names.map(({ name, code }) => ({ label: name, value: code }))
    // Without choices any text may stand there.
    if (isText && !named.length) continue
    // A select keeps its own choices and only gains `multiple`; a text column takes those of
    // `enumarr`.
    const options = isText ? named : own.options
    column.edittype = 'select'
    column.options = { ...column.options, options: { ...own, options, multiple: true } }
  }
}

export const modelChoices: GridFeature<ModelChoices> = (grid) => ({
  async loadChoices() {
    offerSeveral(grid)
    const columns = grid.config.cols.filter(
      (column) => column.target === 'vo' && fieldOf(column).input === inputKinds.select,
    )
    const load = async (column: GridColumn) => {
      const { modelcode } = column.options ?? {}
      try {
        const params = { vo: textOf(modelcode), field: column.field ?? '' }
        const reply = accepted(await callOperation('sysrun_getvofieldenum', params))
        const options = parseRecord<FieldChoice[]>(reply).map(({ name, code }) => ({
          label: name,
          value: code,
        }))
        // Only the list of choices is replaced, so a `multiple` set before stays.
        column.options = {
          ...column.options,
          options: { ...(column.options?.options as object | undefined), options },
        }
      } catch (error) {
        // Caught for each column, so one failure costs only its own choices and the others still
        // load.
        toast.warning(asMarkup(`${column.label ?? column.field}: ${failureText(error)}`))
      }
    }
    await Promise.all(columns.map(load))
  },
})
