/*
 * Checks how gantt rows become tasks, bars, an axis and columns, without drawing a chart. The
 * first test sends rows through tasksOf with the field names in options; the bar and axis tests
 * build bare tasks by hand around one fixed local time.
 */
import { expect, test, vi } from 'vitest'
import { barsOf } from './bars'
import { columnsOf, narrowColumns } from './columns'
import { DAY, shownValue, tasksOf, type GanttTask } from './tasks'
import { timeAxis } from './time-axis'

const options = {
  idfield: 'id',
  labelfield: 'name',
  startfield: 'begin',
  durationfield: 'duration',
  percentfield: 'done',
  typefield: 'kind',
  collapsedfield: 'folded',
}
const now = new Date(2026, 4, 1).getTime()

test('rows become tasks, and stay as they are', () => {
  const row = {
    id: 5,
    name: '打样',
    begin: '2026-05-02',
    duration: 2,
    done: '40',
    kind: 'Project',
    folded: '0',
  }
  // An empty folded counts as collapsed, 'soon' gives 0 percent, and the row with an empty name
  // yields no task, so three rows make two tasks.
  const rows = [
    row,
    { ...row, folded: '', done: 'soon', kind: 'project', duration: null },
    { ...row, name: '' },
  ]
  const before = structuredClone(rows)
  const tasks = tasksOf(rows, { options })

  expect(rows).toEqual(before)
  expect(tasks).toHaveLength(2)
  // 'Project' with a capital is not taken for a project, and 2 days become 2 * 86,400,000 ms.
  expect(tasks[0]).toMatchObject({
    name: '打样',
    label: '打样',
    start: new Date(2026, 4, 2).getTime(),
    duration: 172_800_000,
    percent: 40,
    type: 'task',
    collapsed: false,
  })
  expect(tasks[1]).toMatchObject({ percent: 0, type: 'project', collapsed: true })
  const [first] = tasks
  const shown = ['label', 'duration', 'name'].map((field) => first && shownValue(first, field))
  expect(shown).toEqual(['打样', 2, '打样'])
  // The task itself holds 0 here; shownValue goes back to the null in the row.
  expect(tasks[1] && shownValue(tasks[1], 'duration')).toBeNull()
})

const task = (id: unknown, parentId?: unknown, start = now) =>
  ({ id, parentId, label: 'x', start, duration: DAY, percent: 0, style: {} }) as GanttTask

test('parents are found whatever the rows hold', () => {
  const log = vi.spyOn(console, 'error')
  const tasks = [task('1'), task(2, 1), task(0, 'gone'), task(3, 0), task(4, 5), task(5, 4), task(2, 2)]
  // A parent is a position counted from 1, with 0 for none: 1 finds '1', id 0 is a real parent,
  // and the loop of 4 and 5 is cut at its first task.
  expect(barsOf(tasks, new Map()).map(({ parent }) => parent)).toEqual([0, 1, 0, 3, 0, 5, 2])
  expect(log).not.toHaveBeenCalled()
})

test('a wrong date does not stretch the axis', () => {
  const settings = { zoom: 20, showsHours: false, margin: 1, width: 600 }
  const [first, wrong] = [task(1), task(2, undefined, new Date(9999, 11, 31).getTime())]
  const axis = timeAxis([first, wrong], settings, now)
  expect(axis.end.getFullYear()).toBe(2026)
  expect(barsOf([first, wrong], new Map()).map((bar) => bar.unscheduled)).toEqual([false, true])

  // Some 59,785 days in 200,000 pixels leave about 3.3 pixels a day, below the 3.5 that weeks
  // need.
  const long = timeAxis([first, task(3, undefined, new Date(2190, 0, 1).getTime())], settings, now)
  expect(long.rows.map(({ unit }) => unit)).toEqual(['year', 'month'])
})

test('a phone shows the names of tasks before all else', () => {
  const items = [
    { value: 'id', width: 40 },
    { value: 'label', width: 400, expander: true },
    { value: 'owner' },
  ]
  const columns = columnsOf({ options: { items, displayoperation: true } })
  const shown = narrowColumns(columns, 180).map(({ value, width }) => [value, width])
  // The label column moves to the front and shrinks from 400 to the 180 pixels there are; no
  // column is dropped.
  expect(shown.slice(0, 2)).toEqual([
    ['label', 180],
    ['btn_add', 80],
  ])
  expect(shown).toHaveLength(columns.length)
})
