import { computed, shallowReactive, toRaw } from 'vue'
import { isOn } from '@common/design'
import { msg } from '@/lib/messages'
import type { Row } from '@/components/host/host'
import { flagsByField } from '../core/columns'
import { identify } from '../core/identity'
import { cellSpan, type Span } from '../core/merge'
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
  /** Those of them that are records: only they have cells to walk through and to edit. */
  readonly cellRows: readonly Row[]
  /** The records of the page, in sight or not. */
  readonly recordRows: readonly Row[]
  /** How deep a row stands, and its number among the rows that are open; nothing where all rows are equal. */
  linePlace(row: Row): LinePlace | undefined
  childrenOf(row: Row): readonly Row[]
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
  let places = new Map<Row, LinePlace>()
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

  function everyRow(rows: readonly Row[]): Row[] {
    return rows.flatMap((row) => [row, ...everyRow(grid.childrenOf(row))])
  }

  const faults = () => {
    const { istree, keyfield, childrenfield } = grid.config
    if (!isOn(istree) || grid.props.bdev) return []
    return [...(keyfield ? [] : ['主键字段未设置']), ...(childrenfield ? [] : ['下级属性名称未设置'])]
  }
  queueMicrotask(() => faults().forEach((fault) => msg(fault, 4)))

  return {
    isTree: computed(() => isOn(grid.config.istree)),
    isTreeUnset: computed(() => faults().length > 0),
    hasDetails: computed(() => grid.config.cols.some(({ coltype }) => coltype === 'expand')),
    shownRows: computed(() => {
      const { isTree, hasDetails, pageRows } = grid
      places = new Map()
      if (!isTree && !hasDetails) return pageRows
      const lines: Row[] = []
      const add = (rows: readonly Row[], level: number) => {
        for (const row of rows) {
          lines.push(row)
          places.set(row, { level, number: places.size + 1 })
          if (!grid.isExpanded(row)) continue
          if (hasDetails && !grid.membersOf(row)) lines.push(detailOf(row))
          if (isTree) add(grid.childrenOf(row), level + 1)
        }
      }
      add(pageRows, 0)
      return lines
    }),
    cellRows: computed(() => {
      const { isTree, hasDetails, shownRows } = grid
      return isTree || hasDetails
        ? shownRows.filter((row) => !grid.membersOf(row) && !owners.has(row))
        : shownRows
    }),
    recordRows: computed(() => {
      const { isTree, pageRows } = grid
      return isTree ? everyRow(pageRows).filter((row) => !grid.membersOf(row)) : pageRows
    }),
    toggledRows: new Set(),
    templateAreas: shallowReactive(new Map<HTMLElement, TemplateArea>()),
    linePlace: (row) => places.get(toRaw(row)),
    childrenOf(row) {
      const rows = toRaw(row)[textOf(grid.config.childrenfield)]
      if (!grid.isTree || !Array.isArray(rows)) return []
      const children = (rows as Row[]).map((child) => toRaw(child))
      identify(children)
      return children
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
