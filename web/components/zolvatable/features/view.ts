import { computed, nextTick, toRaw } from 'vue'
import { isOn, type GridColumn } from '@common/design'
import { uuid } from '@/lib/format/keys'
import { textOf } from '@/lib/format/text'
import { getLang } from '@/lib/translation'
import type { Row } from '@/components/host/host'
import { sourceOf } from '@/components/host/bodies'
import { isPlaceholder } from '@/lib/data-facts'
import { isBeingLoaded, reloadOf } from '@/components/host/load-again'
import { waitingLists } from '@/components/host/load/data-sets'
import { countText } from '../core/count-text'
import type { Grid, GridFeature } from '../grid'
import type { ToolbarButton } from './actions'

/** What the table or the cards on the screen can do for their grid. */
export interface RowsView {
  /** A row that has come by itself leaves the page to whoever is at a field elsewhere. */
  reveal(row: Row, hasComeByItself?: boolean): void
  layout(): void
  /** How wide a column is on the page; unknown once it was given a width that the page doesn't have yet. */
  widthOf?(column: GridColumn): number | undefined
  /** The next keys are about the cell under the cursor. */
  takeKeyboard?(): void
  /** Somebody is at one of the cells, writing or not. */
  hasKeyboard?(): boolean
}

export interface View {
  /** What draws the rows; cards on a wide page have none. */
  rowsView?: RowsView | undefined
  /** The table's element has the id "tbcontainer" and this. */
  myguid: string
  /** A script that gives it a new value gets a new table. */
  tableKey: string
  /** Brings rows into sight once they are drawn: the first one, and as many of the others as there is room for. */
  reveal(rows: readonly Row[], haveComeByThemselves?: boolean): void
  /** What stands in place of rows. */
  readonly emptyText: string
  /** Rows are on their way. */
  readonly isWaiting: boolean
  /** Loads rows again that did not come. */
  readonly reload: (() => void) | undefined
  /** The design's own buttons above the rows. */
  readonly toolbarButtons: ToolbarButton[]
  /** There is a bar above the rows. */
  readonly hasToolbar: boolean
  readonly toolbarType: string
  readonly toolbarPlain: boolean
}

const waits = ({ listHost, config }: Grid) =>
  !!listHost && [...waitingLists(listHost)].some((name) => name.toLowerCase() === sourceOf(config))

export const view: GridFeature<View> = (grid) => ({
  rowsView: undefined,
  myguid: uuid(),
  tableKey: '',
  reveal(rows, haveComeByThemselves) {
    const [first] = rows
    if (!first) return
    grid.spareRows(rows)
    grid.toPageOf(first)
    const group = grid.groupedRows.find((one) => grid.membersOf(one)?.includes(toRaw(first)))
    if (group) grid.toggleRowExpansion(group, true)
    void nextTick(() => {
      for (const row of [rows.at(-1) ?? first, first]) grid.rowsView?.reveal(row, haveComeByThemselves)
    })
  },
  emptyText: computed(() => {
    if (grid.hiddenCount) return countText('表头筛选隐藏了 {0} 条', grid.hiddenCount)
    if (grid.isFiltered && grid.boundRows.length) return getLang('无匹配数据')
    if (grid.reload) return getLang('加载失败')
    const { griddata = grid.props.innerdata } = grid.props
    if (!griddata || !isPlaceholder(griddata)) return getLang('暂无数据')
    // Nobody knows yet whether there are rows. Some lists wait until somebody asks for them.
    return waits(grid) ? getLang('尚未查询') : ''
  }),
  isWaiting: computed(() => isBeingLoaded([grid.listHost, grid.parent], grid.config)),
  reload: computed(() =>
    grid.boundRows.length ? undefined : reloadOf([grid.listHost ?? null], grid.config.datasource),
  ),
  toolbarButtons: computed(() => {
    const buttons = grid.props.toolbarbtns ?? grid.config.btns
    return Array.isArray(buttons) ? (buttons as ToolbarButton[]) : []
  }),
  hasToolbar: computed(() => {
    const { batchedit, bshowall, export: exports, mdrep, isgroup, addrow } = grid.config
    return grid.toolbarButtons.length > 0 || [batchedit, bshowall, exports, mdrep, isgroup, addrow].some(isOn)
  }),
  toolbarType: computed(() => textOf(grid.config.toolbartype) || 'primary'),
  toolbarPlain: computed(() => !grid.config.toolbardeep),
})
