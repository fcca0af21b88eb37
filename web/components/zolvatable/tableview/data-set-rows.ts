import { toRaw } from 'vue'
import type { TableDescriptor } from '@common/design'
import type { BodyRow } from '@/components/host'
import { removeRows, toCopy } from '@/components/host/bodies'
import type { Widget } from '@/components/widgets/widget'
import { uuid } from '@/lib/format/keys'
import { copyObject } from '@/lib/format/text'
import type { RowKeeper } from '../grid'

/** Adds and removes the rows of a table view. They stand in the data set that it shows, and belong to no record. */
export function dataSetRows(widget: Widget): Required<RowKeeper> {
  const list = () => (Array.isArray(widget.rows) ? (widget.rows as BodyRow[]) : undefined)

  return {
    async addRow(_grid, count = 1, index = -1, onAdded) {
      const rows = list()
      if (!rows) return undefined
      const { cols = [] } = widget.config as TableDescriptor
      const empty = Object.fromEntries(cols.flatMap(({ field }) => (field ? [[field, null]] : [])))
      const newRow = () => ({ ...empty, sys_zolvaguid: uuid() })
      const place = index < 0 ? rows.length : index
      rows.splice(place, 0, ...Array.from({ length: count }, newRow))
      // Read back, so that what a script writes into them is seen.
      await onAdded?.(rows.slice(place, place + count))
      return rows
    },

    copyRow(_grid, chosen) {
      const rows = list()
      if (!rows || !chosen.length) return false
      const { originals, behind } = toCopy(rows, chosen)
      const copies = originals.map((row) => ({
        ...copyObject(row),
        sys_zolvaflag: '1',
        sys_zolvaguid: uuid(),
      }))
      rows.splice(behind, 0, ...copies)
      return true
    },

    delRow(_grid, chosen, onDeleted) {
      const rows = list()
      if (!rows) return
      removeRows(rows, new Set(chosen.map(toRaw)))
      onDeleted?.()
    },
  }
}
