import { textOf } from '@/lib/format/text'
import { shownValue, type GanttTask } from './tasks'
import { hasPlace } from './time-axis'

/** A task as the library takes it, with an id of our own. */
export interface Bar {
  id: number
  parent: number
  text: string
  type: 'task'
  start_date?: Date
  end_date?: Date
  unscheduled: boolean
  progress: number
  open: boolean
  color: string
  task: GanttTask
}

/** Ids of rows may be missing, double or 0, and a parent may be absent or its own child: then it counts for nothing. */
export function barsOf(tasks: readonly GanttTask[], opened: ReadonlyMap<string, boolean>): Bar[] {
  const places = new Map<string, number>()
  tasks.forEach(({ id }, index) => {
    if (!places.has(textOf(id))) places.set(textOf(id), index)
  })
  const parents = tasks.map(({ parentId }) =>
    parentId === undefined ? undefined : places.get(textOf(parentId)),
  )
  parents.forEach((_, index) => {
    const above = new Set([index])
    let parent = parents[index]
    while (parent !== undefined && !above.has(parent)) {
      above.add(parent)
      parent = parents[parent]
    }
    if (parent !== undefined) parents[index] = undefined
  })
  return tasks.map((task, index) => {
    const isPlaced = hasPlace(task)
    // The library leaves out a task that ends before it starts.
    const end = task.start + Math.max(task.duration, 0)
    const dates = { start_date: new Date(task.start), end_date: new Date(end) }
    return {
      id: index + 1,
      parent: (parents[index] ?? -1) + 1,
      text: textOf(shownValue(task, 'label')),
      type: 'task',
      ...(isPlaced && dates),
      unscheduled: !isPlaced,
      progress: Math.min(Math.max(task.percent / 100, 0), 1),
      open: opened.get(textOf(task.id)) ?? !task.collapsed,
      color: task.style.fill,
      task,
    }
  })
}
