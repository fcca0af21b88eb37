import { computed, nextTick } from 'vue'
import { isOn } from '@common/design'
import { uuid } from '@/lib/format/keys'
import { textOf } from '@/lib/format/text'
import type { Row } from '@/components/host/host'
import type { GridFeature } from '../grid'
import type { ToolbarButton } from './actions'

/** What the table on the screen can do for its grid. */
export interface TableView {
  reveal(row: Row): void
  layout(): void
}

export interface View {
  /** Absent while the rows are shown as cards. */
  tableview?: TableView | undefined
  /** The table's element has the id "tbcontainer" and this. */
  myguid: string
  /** A script that gives it a new value gets a new table. */
  tableKey: string
  /** Brings a row into sight once it is drawn. */
  reveal(row: Row): void
  doLayout(): void
  /** The design's own buttons above the rows. */
  readonly toolbarButtons: ToolbarButton[]
  /** There is a bar above the rows. */
  readonly headerShow: boolean
  readonly toolbarType: string
  readonly toolbarPlain: boolean
}

export const view: GridFeature<View> = (grid) => ({
  tableview: undefined,
  myguid: uuid(),
  tableKey: '',
  reveal: (row) => void nextTick(() => grid.tableview?.reveal(row)),
  doLayout: () => grid.tableview?.layout(),
  toolbarButtons: computed(() => {
    const buttons = grid.props.toolbarbtns ?? grid.config.btns
    return Array.isArray(buttons) ? (buttons as ToolbarButton[]) : []
  }),
  headerShow: computed(() => {
    const { batchedit, bshowall, export: exports, mdrep, isgroup, addrow } = grid.config
    return grid.toolbarButtons.length > 0 || [batchedit, bshowall, exports, mdrep, isgroup, addrow].some(isOn)
  }),
  toolbarType: computed(() => textOf(grid.config.toolbartype) || 'primary'),
  toolbarPlain: computed(() => !grid.config.toolbardeep),
})
