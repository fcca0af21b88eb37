import { textOf } from '@/lib/format/text'
import type { Resource } from './records'
import type { ResourceColumn } from './settings'

/** A resource as the area on the left of a timeline shows it. */
export interface AreaRow {
  resource: Resource
  /** How many signs wide its place in the tree is. */
  indents: number
}

/** The library has one label for each resource: ours holds the design's columns. */
export function areaRow(
  columns: readonly ResourceColumn[],
  { resource, indents }: Partial<AreaRow>,
): HTMLElement {
  // Designs may also say "id" for the field that names a resource.
  const values = { id: resource?.id, ...resource?.row }
  const row = cells(
    columns,
    columns.map(({ field }) => textOf(values[field as keyof typeof values])),
  )
  row.style.setProperty('--indents', String(indents ?? 0))
  return row
}

/** Puts the columns' titles above the labels, where the library keeps a blank place. */
export function areaHeader(label: HTMLElement, columns: readonly ResourceColumn[]): void {
  const place = label.closest('.ec-main')?.querySelector('.ec-header .ec-sidebar')
  if (!place || place.childElementCount) return
  place.append(
    cells(
      columns,
      columns.map(({ title }) => title),
    ),
  )
}

function cells(columns: readonly ResourceColumn[], texts: readonly string[]): HTMLElement {
  const row = document.createElement('div')
  row.className = 'resource-cells'
  row.style.gridTemplateColumns = columns.map(({ width }) => width || 'minmax(0, 1fr)').join(' ')
  for (const text of texts) {
    const cell = document.createElement('span')
    cell.textContent = text
    cell.title = text
    row.append(cell)
  }
  return row
}
