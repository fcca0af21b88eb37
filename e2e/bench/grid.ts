import { createApp, reactive } from 'vue'
import type { GridColumn, TableDescriptor } from '@common/design'
import { ZolvaTable, type Grid } from '@/components/zolvatable'
import '@/kit/theme/index.css'

/** The grid alone on a page, for measuring it beside others: they all take these columns and rows. */
interface Column {
  field: string
  title: string
  type: 'check' | 'text' | 'number' | 'date' | 'yesno' | 'status'
  width: number
  fixed: boolean
}

type Row = Record<string, unknown>

const looks: Record<Column['type'], (field: string) => Partial<GridColumn>> = {
  check: () => ({ coltype: 'selection' }),
  text: () => ({ showoverflow: true }),
  number: () => ({
    viewtype: 'number',
    viewformatter: '#,###.00',
    zeroshow: true,
    align: 'right',
    autosum: true,
  }),
  date: () => ({ viewtype: 'date', viewformatter: 'DD/MM/YYYY' }),
  yesno: () => ({
    enumarr: [
      { code: true, name: 'Yes' },
      { code: false, name: 'No' },
    ],
  }),
  status: (field) => ({ coltype: 'custom', options: { custom: [{ name: field, type: 'tag', field }] } }),
}

// The client's start has read its settings long before a grid is there; the first look into the store is slow.
void localStorage.length

let grid: Grid
let rows: Row[]

const contender = {
  mount(columns: Column[], given: Row[]) {
    const config: TableDescriptor = {
      type: 'table',
      name: 'table',
      datasource: 'rows',
      height: '100%',
      sorttype: 'inner',
      border: false,
      cols: columns.map(({ field, title, type, width, fixed }) => ({
        field,
        label: title,
        width,
        align: 'left',
        headeralign: 'left',
        fixed: fixed ? 'left' : '',
        sortable: true,
        ...looks[type](field),
      })),
    }
    // Rows stand in a host's record, which is reactive.
    rows = reactive(given)
    const table = createApp(ZolvaTable, {
      config: reactive(config),
      pagetype: 'local',
      griddata: rows,
    }).mount('#app')
    grid = (table as unknown as { grid: Grid }).grid
  },
  scrollTo(px: number) {
    const scroller = document.querySelector('.scroller')
    if (scroller) scroller.scrollTop = px
  },
  sortBy(field: string) {
    grid.tableSortChange({ prop: field, order: 'ascending' })
  },
  setCell(index: number, field: string, value: unknown) {
    const row = rows[index]
    if (row) row[field] = value
  },
}

Object.assign(window, { contender })
