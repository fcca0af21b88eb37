import { childLists, isOn, rowControls, walkControls, type ControlDescriptor } from '@common/design'
import { shortened } from '@common/shortened'
import type { DataSource } from '../core/data-source'
import type { Designer } from '../core/designer'

/** What a design has its data from, and who shows it. */
export type Uses = Pick<Designer, 'controls' | 'DataSource'>

/** The controls of a list and of what stands in them, but no columns of grids. */
function* controlsIn(list: readonly ControlDescriptor[]): Generator<ControlDescriptor> {
  for (const control of list) {
    yield control
    if (control.type !== 'table') for (const children of childLists(control)) yield* controlsIn(children)
  }
}

/** The data sets that a control names, itself or in the columns of a grid. */
function sourcesOf({ type, datasource, resdatasource, options, cols = [] }: ControlDescriptor): unknown[] {
  const columns = type === 'table' ? cols : []
  const editors = columns.map((column) => column.options?.options as ControlDescriptor | undefined)
  return [datasource, resdatasource, options?.datasource, ...editors.map((editor) => editor?.datasource)]
}

const lower = (name: unknown) => String(name ?? '').toLowerCase()

/** The controls that a data set serves. */
function usersOf(sources: readonly DataSource[], list: readonly ControlDescriptor[]): ControlDescriptor[] {
  const inRows = rowControls(walkControls(list))
  const isField = (type: DataSource['type']) => type === 'vohead' || type === 'filter'
  const fieldsOf = (wanted: DataSource['type']) =>
    new Set(
      sources
        .filter(({ type }) => type === wanted)
        .flatMap(({ cols }) =>
          cols.flatMap(({ field, Items = [] }) => [field, ...Items.map((item) => item.field)]),
        ),
    )
  const [head, filters] = [fieldsOf('vohead'), fieldsOf('filter')]
  const names = new Set(
    sources.filter(({ type }) => !isField(type)).map(({ sourcecode }) => lower(sourcecode)),
  )
  return [...controlsIn(list)].filter((control) => {
    const { field, isfilter } = control
    const isBound = isOn(isfilter) ? filters.has(field) : head.has(field) && !inRows.has(control)
    return (field && isBound) || sourcesOf(control).some((source) => source && names.has(lower(source)))
  })
}

/** Whoever uses a data set, as its designer reads it: a few by their titles, and how many more. Or "". */
export function usersText(code: string, { controls, DataSource }: Uses, isRenamed = false): string {
  const users = usersOf(
    DataSource.filter(
      // Lists and models are known by names of their own.
      ({ dscode, type }) =>
        dscode === code && !(isRenamed && ['datalist', 'vohead', 'vobody'].includes(type)),
    ),
    controls.list,
  )
  const first = users.slice(0, 3).map(({ title, name, type }) => shortened(title || name || type || '', 20))
  const more = users.length - first.length
  return first.join('、') + (more ? ` … (+${more})` : '')
}
