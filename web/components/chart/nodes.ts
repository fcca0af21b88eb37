import { toRaw } from 'vue'
import { rowList } from './rows'

/** A row that holds others. */
export interface ChartNode {
  name?: unknown
  value?: unknown
  children?: ChartNode[]
  itemStyle?: object
}

/** The roots that a data set holds: a list of them or one. */
export function rootNodes(rows: unknown): ChartNode[] {
  const roots: ChartNode[] = rowList(rows)
  readAll(roots)
  return roots.map((root) => toRaw(root))
}

/** The chart takes the nodes as they are, and is drawn again when a script changes one because it was read here. */
function readAll(nodes: readonly ChartNode[]): void {
  for (const { name, value, children } of nodes) {
    void [name, value]
    if (Array.isArray(children)) readAll(children)
  }
}
