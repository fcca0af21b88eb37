/*
 * Turns the rows of a gantt control into the tasks its chart works with, or makes two examples for
 * the designer. tasksOf reads values through the field names in the control's options and
 * remembers each task's row in origins. shownValue later goes back to that row, so people see 2
 * days where the task holds milliseconds. The rows themselves are not changed.
 */
import type { ControlDescriptor } from '@common/design'
import type { Row } from '@/components/host'
import { asStored, type RowWords } from '@/components/host/row-words'
import { timestampOf, type DateValue } from '@/lib/format/dates'
import { textOf } from '@/lib/format/text'
import { getLang } from '@/lib/translation'

/** A task as scripts get it: the row, with what the chart made of it. */
export interface GanttTask extends Row {
  id: unknown
  label: unknown
  /** In ms since 1970. */
  start: number
  /** In ms. */
  duration: number
  user: string
  /** A project has the look of a summary. */
  type: 'task' | 'project'
  collapsed?: boolean
  /** From 0 to 100. */
  percent: number
  parentId?: unknown
  style: { fill: string; stroke: string }
}

export const DAY = 86_400_000

/**
 * Keyed by the task object itself: a copy of a task has no entry, and shownValue then reads the
 * copy's own fields.
 */
const origins = new WeakMap<GanttTask, { row: Row; ofChart: Row; words: RowWords }>()

/** What people read of a field: dates and days as the row has them, where the chart counts in milliseconds. */
export function shownValue(task: GanttTask, field: string): unknown {
  const { row = {}, ofChart = {}, words = asStored } = origins.get(task) ?? {}
  // The chart's id and label lead back to the configured fields: with labelfield 'name', 'label'
  // reads row.name.
  const source = field in ofChart ? textOf(ofChart[field]) : field
  return source in row ? words(source, row[source]) : task[field]
}

export function tasksOf(rows: readonly Row[], config: ControlDescriptor, words = asStored): GanttTask[] {
  const options = config.options ?? {}
  const valueIn = (row: Row, field: unknown): unknown => (field ? row[textOf(field)] : undefined)
  const { labelfield, idfield, startfield, durationfield, percentfield, typefield } = options
  const { parentfield, collapsedfield, colorfield } = options

  const shown = rows.filter((row) => textOf(valueIn(row, labelfield)) !== '')
  // Logged once per call, however many rows lack a percentage. Their tasks still come out, at 0
  // percent.
  if (percentfield && shown.some((row) => textOf(valueIn(row, percentfield)) === ''))
    console.error('进度字段不合法')
  return shown.map((row) => {
    // The row is spread first, so the chart's values win where a column has the same name, such as
    // duration.
    const task: GanttTask = {
      ...row,
      id: valueIn(row, idfield),
      label: valueIn(row, labelfield),
      start: timestampOf(valueIn(row, startfield) as DateValue),
      duration: (Number(valueIn(row, durationfield)) || 0) * DAY,
      user: '',
      type: valueIn(row, typefield) === 'project' ? 'project' : 'task',
      percent: Number(valueIn(row, percentfield)) || 0,
      style: barStyle(config, valueIn(row, colorfield)),
    }
    const parent = valueIn(row, parentfield)
    if (textOf(parent) !== '') task.parentId = parent
    // 'false' and '0' mean open; other values, an empty one included, mean collapsed. Without a
    // collapsedfield nothing is set here.
    if (collapsedfield) task.collapsed = !['false', '0'].includes(textOf(valueIn(row, collapsedfield)))
    origins.set(task, { row, ofChart: { id: idfield, label: labelfield }, words })
    return task
  })
}

function barStyle({ options = {} }: ControlDescriptor, colour?: unknown): GanttTask['style'] {
  return {
    fill: textOf(colour) || textOf(options.fillcolor) || '#1EBC61',
    stroke: textOf(options.strokecolor) || '#0EAC51',
  }
}

/** What designers see. */
export function exampleTasks(config: ControlDescriptor, now: number): GanttTask[] {
  // Local midnight of the current day, less five days of 24 hours.
  const start = new Date(now).setHours(0, 0, 0, 0) - 5 * DAY
  const name = getLang('王小明', 'example')
  const user = `<a href="https://search.example/?q=${encodeURIComponent(name)}" target="_blank" rel="noopener">${name}</a>`
  const example = { user, start, percent: 85, type: 'project' as const, style: barStyle(config) }
  return [
    { ...example, id: 1, label: 'Make some noise', duration: 15 * DAY },
    { ...example, id: 2, label: 'Make some noise1', duration: 10 * DAY },
  ]
}
