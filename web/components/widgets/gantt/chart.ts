/** The only place that knows the library which draws Gantt charts. */
import 'dhtmlx-gantt/codebase/dhtmlxgantt.css'
import { Gantt, type GanttStatic } from 'dhtmlx-gantt'
import { asMarkup } from '@/kit/escape'
import { boxedMarkup } from '@/kit/markup'
import { today } from '@/kit/today'
import { textOf } from '@/lib/format/text'
import { barsOf, type Bar } from './bars'
import type { ListColumn } from './columns'
import { hasPlace, timeAxis, type AxisSettings } from './time-axis'
import { DAY, shownValue, type GanttTask } from './tasks'

export interface ChartSettings extends AxisSettings {
  columns: readonly ListColumn[]
  rowHeight: number
  /** Pixels; no limit without it. */
  maxHeight: number | undefined
  showsList: boolean
  listWidth: number
  /** So few days are in view that the chart begins with its first task, wherever today is. */
  isNarrow: boolean
}

export interface GanttChart {
  draw(tasks: readonly GanttTask[], settings: ChartSettings): void
  showToday(): void
  destroy(): void
}

const axisRowHeight = 24
const borders = 4
/** Without a limit the chart is as high as its tasks, but no page draws any number of them at once. */
const highest = 8000

/** Settings that the library lays its parts out for. Others may change with each move of a slider. */
const parts = ['width', 'columns', 'showsList', 'listWidth'] as const

export function createChart(
  element: HTMLElement,
  clicked: (task: GanttTask, column: ListColumn) => void,
): GanttChart {
  const gantt: GanttStatic = Gantt.getGanttInstance({ plugins: { keyboard_navigation: true } })
  let settings: ChartSettings | undefined
  let tasks: readonly GanttTask[] = []
  /** The date that stays in the middle, also where the axis has ended before it, until the user scrolls. */
  let middle = { position: -1, date: new Date() }
  /** The parents that the user has opened or closed, by the task's own id. */
  const opened = new Map<string, boolean>()

  Object.assign(gantt.config, {
    readonly: true,
    show_links: false,
    select_task: false,
    show_errors: false,
    show_unscheduled: true,
    scroll_on_click: false,
    keyboard_navigation: true,
    keyboard_navigation_cells: true,
  })
  const { templates } = gantt
  let markedDay = ''
  Object.assign(templates, {
    task_text: () => '',
    rightside_text: (_start: Date, _end: Date, { task }: Bar) => asMarkup(textOf(shownValue(task, 'label'))),
    task_class: (_start: Date, _end: Date, { task }: Bar) => task.type,
    grid_row_class: (_start: Date, _end: Date, { task }: Bar) => task.type,
    grid_folder: () => '',
    grid_file: () => '',
    timeline_cell_class: (_task: Bar, date: Date) => dayClass(date),
    scale_cell_class: (date: Date) => dayClass(date),
  })

  function dayClass(date: Date): string {
    const finest = gantt.config.scales.at(-1)?.unit
    if (finest !== 'day' && finest !== 'hour') return ''
    if (date.toDateString() === markedDay) return 'today'
    return date.getDay() % 6 ? '' : 'weekend'
  }

  function clickCell(id: string | number, cell: Element | null | undefined): void {
    const column = settings?.columns[Number(cell?.getAttribute('data-column-index'))]
    if (cell && column) clicked((gantt.getTask(id) as unknown as Bar).task, column)
  }

  gantt.attachEvent('onTaskClick', (id: string, event: Event) => {
    const target = event.target as Element
    if (!target.closest('.gantt_tree_icon')) clickCell(id, target.closest('.gantt_cell'))
    return true
  })
  gantt.addShortcut(
    'enter',
    () => {
      const cell = document.activeElement?.closest('.gantt_cell')
      const id = cell?.closest('[data-task-id]')?.getAttribute('data-task-id')
      if (id) clickCell(id, cell)
    },
    'taskCell',
  )
  for (const [event, isOpen] of [
    ['onTaskOpened', true],
    ['onTaskClosed', false],
  ] as const) {
    gantt.attachEvent(event, (id: string) => {
      opened.set(textOf((gantt.getTask(id) as unknown as Bar).task.id), isOpen)
      fitHeight()
    })
  }

  function fitHeight(): void {
    if (!settings) return
    const { rowHeight, maxHeight = highest } = settings
    const { scale_height, scroll_size } = gantt.config
    const height = scale_height + gantt.getVisibleTaskCount() * rowHeight + scroll_size + borders
    const style = `${Math.min(height, Math.max(maxHeight, 120))}px`
    if (element.style.height === style) return
    element.style.height = style
    gantt.setSizes()
  }

  const roomForBars = ({ width, showsList, listWidth }: ChartSettings) => width - (showsList ? listWidth : 0)

  /** Starts with the first tasks where today, too, is in view; else with today, or with the last tasks before it. */
  function showFirst(shown: ChartSettings): void {
    const room = roomForBars(shown)
    const first = tasks.find(hasPlace)
    if (shown.isNarrow && first) {
      gantt.scrollTo(gantt.posFromDate(new Date(first.start)) - 8, 0)
      return
    }
    const now = gantt.posFromDate(new Date())
    const last = Math.max(...tasks.filter(hasPlace).map(({ start, duration }) => start + duration))
    const lastEnd = Number.isFinite(last) ? gantt.posFromDate(new Date(last)) : now
    gantt.scrollTo(now < room * 0.75 ? 0 : Math.min(now - room / 4, lastEnd - room * 0.75), 0)
  }

  function setUp(now: number, including: readonly GanttTask[] = []): void {
    if (!settings) return
    const { columns, rowHeight, showsList, listWidth } = settings
    const axis = timeAxis([...tasks, ...including], { ...settings, width: roomForBars(settings) }, now)
    Object.assign(gantt.config, {
      start_date: axis.start,
      end_date: axis.end,
      scales: axis.rows,
      scale_height: axis.rows.length * axisRowHeight,
      min_column_width: axis.columnWidth,
      row_height: rowHeight,
      bar_height: Math.max(rowHeight - 8, 6),
      columns: columns.map(libraryColumn),
      layout: layout(showsList, listWidth),
    })
  }

  return {
    draw(given, wanted) {
      const old = settings
      const position = old && gantt.getScrollState()
      if (position && position.x !== middle.position) {
        middle = { position: position.x, date: gantt.dateFromPos(position.x + roomForBars(old) / 2) }
      }
      const hasItsParts = old && parts.every((name) => wanted[name] === old[name])
      const hasItsTasks = given === tasks
      tasks = given
      settings = wanted
      markedDay = today().toDateString()
      setUp(Date.now())
      if (!old) {
        element.style.height = '200px'
        gantt.init(element)
      } else if (!hasItsParts) gantt.resetLayout()
      if (hasItsParts && hasItsTasks) gantt.render()
      else {
        gantt.clearAll()
        gantt.parse({ data: barsOf(tasks, opened), links: [] })
      }
      fitHeight()
      if (!position) return showFirst(wanted)
      // More days before the first task would be added out of sight.
      const staysAtStart = !position.x && wanted.margin !== old.margin
      const start = staysAtStart ? 0 : gantt.posFromDate(middle.date) - roomForBars(wanted) / 2
      gantt.scrollTo(Math.max(start, 0), position.y)
      middle.position = gantt.getScrollState().x
    },
    showToday() {
      const now = Date.now()
      const day: GanttTask = { ...({} as GanttTask), start: now, duration: DAY }
      setUp(now, [day])
      gantt.render()
      gantt.showDate(new Date(now))
    },
    destroy() {
      gantt.destructor()
      element.replaceChildren()
    },
  }
}

function libraryColumn({ label, value, width, align, expander, icon }: ListColumn, index: number) {
  return {
    name: `c${index}`,
    label: asMarkup(label),
    width,
    min_width: 20,
    align,
    tree: expander,
    template({ task }: Bar) {
      if (icon) return `<i class="iconfont ${icon}"></i>`
      return boxedMarkup(textOf(shownValue(task, value)))
    },
  }
}

/** List and bars scroll sideways on their own. */
function layout(showsList: boolean, listWidth: number) {
  const list = { view: 'grid', scrollable: true, scrollX: 'listX', scrollY: 'bothY' }
  const bars = { view: 'timeline', scrollX: 'barsX', scrollY: 'bothY' }
  const sideways = (id: string) => ({ view: 'scrollbar', id, group: 'horizontal' })
  // Beside the bars the library knows when it isn't needed.
  const barsPart = { rows: [{ cols: [bars, { view: 'scrollbar', id: 'bothY' }] }, sideways('barsX')] }
  const listPart = { width: listWidth, rows: [list, sideways('listX')] }
  return {
    css: 'gantt_container',
    cols: showsList ? [listPart, { resizer: true, width: 1 }, barsPart] : [barsPart],
  }
}
