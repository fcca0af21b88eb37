import { nextTick } from 'vue'
import type { Row } from '../../host/host'
import type { GridFeature } from '../grid'

/** What the table on the screen can do for its grid. */
export interface TableView {
  reveal(row: Row): void
  layout(): void
}

export interface View {
  /** Absent while the rows are shown as cards. */
  tableview?: TableView | undefined
  /** Brings a row into sight once it is drawn. */
  reveal(row: Row): void
  doLayout(): void
}

export const view: GridFeature<View> = (grid) => ({
  tableview: undefined,
  reveal: (row) => void nextTick(() => grid.tableview?.reveal(row)),
  doLayout: () => grid.tableview?.layout(),
})
