import { isBlank } from './blank'
import { isOn, type ControlDescriptor, type GridColumn } from './design'
import { formulaTriggers, namesIn } from './formula-fields'
import { assignmentsIn } from './script-assignments'

/**
 * Fields that a form writes by itself when others change. A field goes by its path in the record: "itotal" in the head,
 * "order_lines.iamount" in a row; "*" and "order_lines.*" stand for all that are there.
 */
export interface FieldLink {
  from: string[]
  to: string[]
}

/** What the form writes whenever it shows a record follows from this. */
const recordShown = ':shown'

/** What changes without anybody's doing, as soon as a record is shown. */
export const writtenOnLoad = (links: readonly FieldLink[]): Set<string> =>
  new Set(links.flatMap(({ from, to }) => (from.includes(recordShown) ? to : [])))

export const fieldPath = (body: string, field: string): string => (body ? `${body}.${field}` : field)

/** All that changes with these fields, in however many steps. */
export function followingFields(links: readonly FieldLink[], changed: readonly string[]): Set<string> {
  const reached = new Set(changed)
  // What is found on the way is visited too.
  for (const path of reached) {
    const any = `${path.slice(0, path.indexOf('.') + 1)}*`
    for (const { from, to } of links) {
      if (from.includes(path) || from.includes(any)) for (const target of to) reached.add(target)
    }
  }
  for (const path of changed) reached.delete(path)
  return reached
}

/**
 * Reads from the controls of a form, grids and columns among them, and from its settings what it writes when. Stored
 * designs may hold anything.
 */
export function fieldLinks(controls: readonly ControlDescriptor[], settings?: unknown): FieldLink[] {
  const { headChange, aftervoucherload, watchs } = recordOf(settings)
  const grids = controls.flatMap(({ datasource, cols, name = '', ...scripts }) =>
    datasource && Array.isArray(cols)
      ? { body: String(datasource).toLowerCase(), name, columns: cols.map(recordOf) as GridColumn[], scripts }
      : [],
  )

  /** The links that the assignments of a script make. Lines are those of its own grid or of one that it names. */
  function written(script: unknown, from: string[], own = ''): FieldLink[] {
    const { assignments, words } = assignmentsIn(script)
    const bodies = grids.filter(({ body, name }) => body === own || words.has(body) || words.has(name))
    return assignments.map(({ isHead, field, when }) => ({
      from: when?.map((name) => fieldPath(own, name)) ?? from,
      to: isHead ? [field] : [...new Set(bodies.map(({ body }) => fieldPath(body, field)))],
    }))
  }

  function ofInput({ field, type, isfilter, options, ...texts }: ControlDescriptor): FieldLink[] {
    if (!field || isOn(isfilter)) return []
    const scripts = Object.values(texts).flatMap((text) => written(text, [field]))
    return type === 'refer' ? [{ from: [field], to: namesIn(options?.retfield) }, ...scripts] : scripts
  }

  function ofGrid({ body, columns, scripts }: (typeof grids)[number]): FieldLink[] {
    const path = (field: unknown) => fieldPath(body, String(field))
    const references = columns.filter(({ edittype }) => edittype === 'refer')
    return [
      ...columns.flatMap((column) => {
        const { field, formula, targetfield } = column
        if (!field || isBlank(formula)) return []
        return isBlank(targetfield) || targetfield === field
          ? { from: [...formulaTriggers(column)].map(path), to: [path(field)] }
          : { from: [path(field)], to: [path(targetfield)] }
      }),
      ...references.flatMap(({ field, options }) => {
        const { retfield } = (options?.options ?? {}) as { retfield?: unknown }
        return [
          { from: [path(field)], to: namesIn(retfield).map(path) },
          ...written(options?.clickevent, [path(field)], body),
        ]
      }),
      ...written(
        scripts.afterrefer,
        references.map(({ field }) => path(field)),
        body,
      ),
      ...['valuechanged', 'batcheditevent', 'batcheditevent1'].flatMap((event) =>
        written(scripts[event], [path('*')], body),
      ),
    ]
  }

  const columns = new Set<ControlDescriptor>(grids.flatMap((grid) => grid.columns))
  return [
    ...written(headChange, ['*']),
    ...written(aftervoucherload, [recordShown]),
    ...(Array.isArray(watchs) ? watchs.map(recordOf) : []).flatMap((watch) =>
      written(watch.code, watchedFields(watch)),
    ),
    ...controls.filter((control) => !columns.has(control)).flatMap(ofInput),
    ...grids.flatMap(ofGrid),
  ].filter(({ from, to }) => from.length && to.length)
}

const recordOf = (value: unknown): Record<string, unknown> =>
  typeof value === 'object' && value !== null ? (value as Record<string, unknown>) : {}

/** What a script of the form looks at in the record: "data.itotal", or "data.order_lines" with all that is in it. */
function watchedFields({ field, deep }: Record<string, unknown>): string[] {
  return namesIn(field).flatMap((watched) => {
    const [, path] = /^data\.(\w+)$/.exec(watched) ?? []
    if (!path) return []
    return isOn(deep) ? [path, fieldPath(path, '*')] : [path]
  })
}
