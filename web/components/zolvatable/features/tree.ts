import { computed, reactive, shallowReactive, toRaw } from 'vue'
import { isOn } from '@common/design'
import { columnKind } from '@common/fields/column-kinds'
import { toast } from '@/lib/messages'
import type { Row } from '@/components/host/host'
import { identify } from '../core/identity'
import { followed } from '../core/raw-rows'
import { treeLacks } from '../core/unset'
import { textOf } from '@/lib/format/text'
import type { GridFeature } from '../grid'
import type { TemplateArea } from '../view/template-areas'

export interface LinePlace {
  level: number
  number: number
}

export interface Tree {
  /** Rows can have rows below them. */
  readonly isTree: boolean
  /** Its design doesn't say which rows are below others. */
  readonly isTreeUnset: boolean
  /** Rows can be expanded to a text of the design. */
  readonly hasDetails: boolean
  /** What the table draws: the rows or groups of the page with what is open below them. */
  readonly visibleRows: readonly Row[]
  /** The same for cards, which follow their rows' values. */
  readonly cards: readonly Row[]
  /** Those of them that have cells to walk through and to edit: no groups, and no lines with details. */
  readonly cellRows: readonly Row[]
  /** All such rows of the page, below closed ones too. */
  readonly selectableRows: readonly Row[]
  /** How deep a row stands, and its number among the rows that are open; nothing where all rows are equal. */
  linePlace(row: Row): LinePlace | undefined
  childrenOf(row: Row): readonly Row[]
  /** The rows, each followed by all that are below it, open or not. */
  withChildren(rows: readonly Row[]): readonly Row[]
  /** Takes rows out from below their parents. */
  removeChildren(rows: readonly Row[]): void
  /** For the line below an expanded row: that row. */
  detailOwner(row: Row): Row | undefined
  isExpanded(row: Row): boolean
  /** Rows that the user opened or closed, by their keys. */
  toggledRows: Set<string>
  /** Templates of the design that stand in cells, by the elements that hold them. */
  templateAreas: Map<HTMLElement, TemplateArea>
  toggleRowExpansion(row: Row, open?: boolean): void
  /** All rows are open or closed as they were first. */
  resetExpansion(): void
}

export const tree: GridFeature<Tree> = (grid) => {
  /** The lines below expanded rows keep their identity, and so their height. */
  const details = new WeakMap<Row, Row>()
  const owners = new WeakMap<Row, Row>()

  const keyOf = (row: Row) =>
    (!grid.isGrouped && textOf(row[textOf(grid.config.keyfield)])) || textOf(row.sys_zolvaguid)

  function detailOf(row: Row): Row {
    const known = details.get(row)
    if (known) return known
    const detail: Row = { sys_zolvaguid: `${textOf(row.sys_zolvaguid)}_detail` }
    details.set(row, detail)
    owners.set(detail, row)
    return detail
  }

  /** The lines of a grid whose rows open, and where each row stands among them. */
  const outline = computed(() => {
    const { isTree, hasDetails } = grid
    if (!isTree && !hasDetails) return undefined
    // Cards have no button that opens them: all rows below them are drawn.
    const isCards = grid.isPhoneList || isOn(grid.config.cardview)
    const lines: Row[] = []
    const places = new Map<Row, LinePlace>()
    const add = (rows: readonly Row[], level: number) => {
      for (const row of rows) {
        lines.push(row)
        places.set(row, { level, number: places.size + 1 })
        if (!isCards && !grid.isExpanded(row)) continue
        if (!isCards && hasDetails && !grid.membersOf(row)) lines.push(detailOf(row))
        if (isTree) add(grid.childrenOf(row), level + 1)
      }
    }
    add(grid.groupedRows, 0)
    return { lines, places }
  })

  const faults = () => (grid.props.bdev ? [] : treeLacks(grid.config))
  queueMicrotask(() => faults().forEach((fault) => toast.warning(fault)))

  return {
    isTree: computed(() => grid.isGrouped || isOn(grid.config.istree)),
    isTreeUnset: computed(() => faults().length > 0),
    hasDetails: computed(() => grid.config.cols.some((column) => columnKind(column).isExpander)),
    visibleRows: computed(() => outline.value?.lines ?? grid.groupedRows),
    cards: computed(() => reactive(grid.visibleRows as Row[])),
    cellRows: computed(() => {
      const { isTree, hasDetails, visibleRows } = grid
      return isTree || hasDetails
        ? visibleRows.filter((row) => !grid.membersOf(row) && !owners.has(row))
        : visibleRows
    }),
    selectableRows: computed(() => {
      const { isGrouped, groupedRows } = grid
      return isGrouped
        ? groupedRows.flatMap((group) => grid.membersOf(group) ?? [])
        : grid.withChildren(groupedRows)
    }),
    toggledRows: new Set(),
    templateAreas: shallowReactive(new Map<HTMLElement, TemplateArea>()),
    linePlace: (row) => outline.value?.places.get(toRaw(row)),
    childrenOf(row) {
      if (grid.isGrouped) return grid.membersOf(row) ?? []
      const rows = grid.isTree && reactive(row)[textOf(grid.config.childrenfield)]
      if (!Array.isArray(rows)) return []
      const children = followed(rows as Row[])
      identify(children)
      return children
    },
    withChildren: (rows) =>
      grid.isTree ? rows.flatMap((row) => [row, ...grid.withChildren(grid.childrenOf(row))]) : rows,
    removeChildren(rows) {
      if (!grid.isTree || grid.isGrouped) return
      const gone = new Set(rows.map(toRaw))
      for (const parent of grid.withChildren(grid.boundRows)) {
        const children = grid.childrenOf(parent)
        const left = children.filter((child) => !gone.has(child))
        if (left.length < children.length) reactive(parent)[textOf(grid.config.childrenfield)] = left
      }
    },
    detailOwner: (row) => owners.get(toRaw(row)),
    isExpanded: (row) => isOn(grid.config.bexpand) !== grid.toggledRows.has(keyOf(toRaw(row))),
    toggleRowExpansion(row, open) {
      if (open === grid.isExpanded(row)) return
      const key = keyOf(toRaw(row))
      if (!grid.toggledRows.delete(key)) grid.toggledRows.add(key)
    },
    resetExpansion: () => grid.toggledRows.clear(),
  }
}
