import { parseRecord } from '@common/record-text'
import { asMarkup } from '@/kit/escape'
import { toast } from '@/lib/messages'
import { failureText } from '@/lib/request/failure'
import { accepted, callOperation } from '@/lib/request/operation'
import type { GridFeature } from '../grid'

export interface ModelChoices {
  /** Asks for the choices of columns whose data model lists them. The table stands meanwhile. */
  loadChoices(): Promise<void>
}

export const modelChoices: GridFeature<ModelChoices> = (grid) => ({
  async loadChoices() {
    const columns = grid.config.cols.filter(
      ({ edittype, target }) => edittype === 'select' && target === 'vo',
    )
    for (const column of columns) {
      const { modelcode } = column.options ?? {}
      try {
        const params = { vo: modelcode, field: column.field }
        const reply = accepted(await callOperation<unknown>('sysrun_getvofieldenum', params))
        const entries = typeof reply === 'string' ? parseRecord(reply) : reply
        const options = (entries as { name: string; code: unknown }[]).map(({ name, code }) => ({
          label: name,
          value: code,
        }))
        column.options = {
          ...column.options,
          options: { ...(column.options?.options as object | undefined), options },
        }
      } catch (error) {
        toast.warning(asMarkup(`${column.label ?? column.field}: ${failureText(error)}`))
      }
    }
  },
})
