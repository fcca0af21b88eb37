import { computed, reactive, shallowReactive, toRaw } from 'vue'
import { isOn } from '@common/design'
import { toast } from '@/lib/messages'
import type { Row } from '@/components/host/host'
import { flagsByField } from '../core/columns'
import { identify } from '../core/identity'
import { cellSpan, type Span } from '../core/merge'
import { followed } from '../core/raw-rows'
import { textOf } from '@/lib/format/text'
import type { EventColumn, GridFeature } from '../grid'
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
  /** What the table draws: the rows of the page with what is open below them. */
  readonly shownRows: readonly Row[]
  /** The same for cards, which follow their rows' values. */
  readonly cardRows: readonly Row[]
  /** Those of them that are records: only they have cells to walk through and to edit. */
  readonly cellRows: readonly Row[]
  /** The records of the page, in sight or not. */
  readonly recordRows: readonly Row[]
  /** How deep a row stands, and its number among the rows that are open; nothing where all rows are equal. */
  linePlace(row: Row): LinePlace | undefined
  childrenOf(row: Row): readonly Row[]
  /** The rows, each followed by all that are below it, open or not. */
  withChildren(rows: readonly Row[]): readonly Row[]
  /** Takes rows out from below their parents. */
  removeChildren(rows: readonly Row[]): void
  /** For the line below an expanded row: that row. */
  detailedBy(row: Row): Row | undefined
  isExpanded(row: Row): boolean
  /** Rows that the user opened or closed, by their keys. */
  toggledRows: Set<string>
  /** Templates of the design that stand in cells, by the elements that hold them. */
  templateAreas: Map<HTMLElement, TemplateArea>
  toggleRowExpansion(row: Row, open?: boolean): void
  /** All rows are as they were first. */
  closeRows(): void
  /** By field: whether its column shows equal values as one; and whether any does. */
  readonly mergecols: Record<string, boolean>
  readonly autoRowMerge: boolean
  /** How far a cell reaches in a column that shows equal values as one. */
  mergeRowMethod(cell: { row: Row; column: EventColumn; rowIndex: number }): Span | undefined
}

export const tree: GridFeature<Tree> = (grid) => {
  /** The lines below expanded rows keep their identity, and so their height. */
  const details = new WeakMap<Row, Row>()
  const owners = new WeakMap<Row, Row>()

  const keyOf = (row: Row) => textOf(row[textOf(grid.config.keyfield)]) || textOf(row.sys_zolvaguid)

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
    const isCards = grid.ismobile || isOn(grid.config.cardview)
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
    add(grid.pageRows, 0)
    return { lines, places }
  })

  const faults = () => {
    const { istree, keyfield, childrenfield } = grid.config
    if (!isOn(istree) || grid.props.bdev) return []
    return [...(keyfield ? [] : ['主键字段未设置']), ...(childrenfield ? [] : ['下级属性名称未设置'])]
  }
  queueMicrotask(() => faults().forEach((fault) => toast.warning(fault)))

  return {
    isTree: computed(() => isOn(grid.config.istree)),
    isTreeUnset: computed(() => faults().length > 0),
    hasDetails: computed(() => grid.config.cols.some(({ coltype }) => coltype === 'expand')),
    shownRows: computed(() => outline.value?.lines ?? grid.pageRows),
    cardRows: computed(() => reactive(grid.shownRows as Row[])),
    cellRows: computed(() => {
      const { isTree, hasDetails, shownRows } = grid
      return isTree || hasDetails
        ? shownRows.filter((row) => !grid.membersOf(row) && !owners.has(row))
        : shownRows
    }),
    recordRows: computed(() => {
      const { showGroup, pageRows } = grid
      return showGroup ? pageRows.flatMap((row) => grid.membersOf(row) ?? []) : grid.withChildren(pageRows)
    }),
    toggledRows: new Set(),
    templateAreas: shallowReactive(new Map<HTMLElement, TemplateArea>()),
    linePlace: (row) => outline.value?.places.get(toRaw(row)),
    childrenOf(row) {
      if (grid.showGroup) return grid.membersOf(row) ?? []
      const rows = grid.isTree && reactive(row)[textOf(grid.config.childrenfield)]
      if (!Array.isArray(rows)) return []
      const children = followed(rows as Row[])
      identify(children)
      return children
    },
    withChildren: (rows) =>
      grid.isTree ? rows.flatMap((row) => [row, ...grid.withChildren(grid.childrenOf(row))]) : rows,
    removeChildren(rows) {
      if (!grid.isTree || grid.showGroup) return
      const gone = new Set(rows.map(toRaw))
      for (const parent of grid.withChildren(grid.boundRows)) {
        const children = grid.childrenOf(parent)
        const left = children.filter((child) => !gone.has(child))
        if (left.length < children.length) reactive(parent)[textOf(grid.config.childrenfield)] = left
      }
    },
    detailedBy: (row) => owners.get(toRaw(row)),
    isExpanded: (row) => isOn(grid.config.bexpand) !== grid.toggledRows.has(keyOf(toRaw(row))),
    toggleRowExpansion(row, open) {
      if (open === grid.isExpanded(row)) return
      const key = keyOf(toRaw(row))
      if (!grid.toggledRows.delete(key)) grid.toggledRows.add(key)
    },
    closeRows: () => grid.toggledRows.clear(),
    mergecols: computed(() => flagsByField(grid.config.cols, 'automerge')),
    autoRowMerge: computed(() => Object.values(grid.mergecols).includes(true)),
    mergeRowMethod: ({ column: { property = '' }, rowIndex }) =>
      isOn(grid.colobj[property]?.automerge)
        ? cellSpan(grid.pageRows, rowIndex, property, grid.config.mergeby)
        : undefined,
  }
}
