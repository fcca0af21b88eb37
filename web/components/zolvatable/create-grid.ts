/*
 * Builds one reactive grid object out of three layers: the script library as prototype, the plain
 * state taken from the props and hosts, and computed values that follow the design. Each feature
 * is then called with the finished proxy and adds what it returns to that same object, so features
 * reach each other through the grid instead of importing one another. The order of the list
 * therefore matters to whatever a feature reads while it is being made.
 */
import { computed, reactive } from 'vue'
import { followMobile } from '@/lib/environment'
import { library } from '@/lib/scripts/library'
import { bodyOf, sourceOf } from '@/components/host/bodies'
import type { Host } from '@/components/host/host'
import { createPending } from '@/components/host/pending'
import { sizeWord } from '@/kit/design-values'
import { showsCards } from './core/heights'
import { actions } from './features/actions'
import { batchEditing } from './features/batch-edit'
import { cellBlocks } from './features/cell-block'
import { columnSettings } from './features/column-settings'
import { columns } from './features/columns'
import { display } from './features/display'
import { editing } from './features/editing'
import { exporting } from './features/exporting'
import { files } from './features/files'
import { fillDown } from './features/fill-down'
import { formulas } from './features/formulas'
import { groups } from './features/groups'
import { layouts } from './features/layouts'
import { lookUps } from './features/look-ups'
import { modelChoices } from './features/model-choices'
import { fieldRenaming } from './features/model-fields'
import { paging } from './features/paging'
import { pasteCells } from './features/paste-cells'
import { pasteRows } from './features/paste-rows'
import { permissions } from './features/permissions'
import { pivot } from './features/pivot'
import { pivotFollowing } from './features/pivot-following'
import { references } from './features/references'
import { report } from './features/report'
import { rowCommands } from './features/row-commands'
import { rowDetail } from './features/row-detail'
import { rows } from './features/rows'
import { scriptNames } from './features/script-names'
import { eventScripts } from './features/scripts'
import { selection } from './features/selection'
import { sorting } from './features/sorting'
import { sums } from './features/sums'
import { tree } from './features/tree'
import { undoing } from './features/undo'
import { view } from './features/view'
import { writing } from './features/writing'
import type { Grid, GridProps, GridState } from './grid'

/** In the order in which they are made: a feature's first look at the others meets the ones before it. */
export const features = [
  view,
  pivot,
  tree,
  columns,
  rows,
  groups,
  paging,
  sorting,
  display,
  sums,
  selection,
  permissions,
  editing,
  cellBlocks,
  undoing,
  pivotFollowing,
  writing,
  references,
  lookUps,
  rowCommands,
  rowDetail,
  files,
  pasteRows,
  pasteCells,
  fillDown,
  batchEditing,
  exporting,
  report,
  formulas,
  layouts,
  columnSettings,
  fieldRenaming,
  actions,
  eventScripts,
  modelChoices,
] as const

/** Makes a grid for the component that shows it; it lives as long as that component's scope. */
export function createGrid(props: GridProps, host: Host | null, part: Host | null = null): Grid {
  // A table set up by hand may have no columns yet.
  props.config.cols ??= []
  // Only what is known before the grid exists. The omitted members refer to the grid itself or are
  // computed, so they follow below. Without a host the form is an empty object and the grid gets a
  // pending of its own.
  const state: Omit<
    GridState,
    'mytable' | 'isPhone' | 'isPhoneList' | 'rowHost' | 'rowSource' | 'isRecordBody' | 'uiSize'
  > = {
    tableflag: '1',
    config: props.config,
    props,
    parent: host,
    form: host ?? {},
    pending: host?.pending ?? createPending(),
    listHost: part ?? host,
  }
  // The library is the prototype, so its functions are found on the grid without being copied, and
  // an own member of the same name wins.
  const start: object = Object.assign(Object.create(library) as object, state)
  const grid = reactive(start) as Grid
  // Vue stores the raw object here, and reading it through the proxy gives the proxy again.
  grid.mytable = grid
  // The proxy unwraps these refs, so `grid.isPhone` is a plain value. `config` replaces the one
  // from the state, to follow the props when they get another design. As computed values wait for
  // their first reading, they may use each other whatever their order here.
  Object.assign(grid, {
    config: computed(() => reactive(props.config)),
    isPhone: followMobile(),
    isPhoneList: computed(() => !grid.isPivoted && showsCards(grid.config.mobiletype, grid.isPhone)),
    rowHost: computed(() => (part && sourceOf(props.config) in part.bodyitems ? part : host)),
    rowSource: computed(() => grid.rowHost?.bodyitems[bodyOf(grid.rowHost, grid.config) ?? '']),
    isRecordBody: computed(() => !!grid.rowHost?.voucherinfo.bodys.includes(props.config.datasource)),
    uiSize: computed(() =>
      sizeWord((grid.isPhone ? grid.config.size1 : undefined) ?? grid.config.size ?? 'medium'),
    ),
  })
  // Written to the raw object: this sets off no watcher, and a member replaces an earlier one of
  // its name, where the proxy would write a plain value into an existing ref.
  for (const feature of [...features, scriptNames]) Object.assign(start, feature(grid))
  return grid
}
