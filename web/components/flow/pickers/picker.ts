import { reactive, toRaw } from 'vue'
import type { TableDescriptor } from '@common/design'
import { latest } from '@common/latest'
import type { Row } from '@/components/host/host'
import { gridOf } from '@/components/designer/picklist/lists'
import { accepted, callOperation } from '@/lib/request/operation'
import { tellFailure } from '@/lib/tell-failure'
import type { PickerKind } from './kinds'

/** A list of the company while somebody chooses from it. */
export interface Picker {
  readonly kind: PickerKind
  filter: string
  rows: Row[]
  /** The ticked ones, also of former searches. */
  selected: Row[]
  readonly config: TableDescriptor
  /** Asks for the rows that fit the filter, or for one page of them; whether they have come. */
  load(page?: number): Promise<boolean>
  /** The ticked rows as the server gave them. */
  chosen(): Row[]
}

const allRows = 100_000
const ticks = { coltype: 'selection', width: 50, align: 'center', headeralign: 'center', visible: true }

export function createPicker(kind: PickerKind): Picker {
  const { name, operation, code, label } = kind
  const newest = latest()
  /** What the pages belong to: a text that is still being typed counts for nothing. */
  let filter = ''
  const plain = gridOf({
    name,
    cols: [
      [...code, '40%'],
      [...label, '60%'],
    ],
  })
  const config = reactive<TableDescriptor>({
    ...plain,
    mobiletype: 'table',
    // The dialog stays where it is while the filter changes.
    lockheight: '1',
    cols: [ticks, ...plain.cols],
  })

  const picker: Picker = reactive<Picker>({
    kind,
    filter: '',
    rows: [],
    selected: [],
    config,
    async load(page = 1) {
      if (page === 1) filter = picker.filter.trim()
      config.loading = '1'
      let isLoaded = false
      try {
        const size = kind.isPaged ? Number(config.pagesize) : allRows
        const reply = await newest(callOperation(operation, kind.question(filter, page, size)))
        if (!reply) return false
        const { result } = accepted(reply)
        picker.rows = result?.data ?? []
        config.totalcount = Number(result?.count ?? picker.rows.length)
        if (page === 1) config.resetpage = Number(config.resetpage ?? 0) + 1
        isLoaded = true
      } catch (error) {
        tellFailure(error, 'hint')
      }
      config.loading = '0'
      return isLoaded
    },
    chosen: () =>
      picker.selected.map((row) => {
        const copy = { ...toRaw(row) }
        // The grid's own mark.
        delete copy.sys_zolvaguid
        return copy
      }),
  })
  return picker
}
