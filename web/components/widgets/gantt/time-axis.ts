import { dateLocale, getLang, isChinese } from '@/lib/translation'
import { DAY, type GanttTask } from './tasks'

const weekdays = ['周日', '周一', '周二', '周三', '周四', '周五', '周六']
const months = '一月,二月,三月,四月,五月,六月,七月,八月,九月,十月,十一月,十二月'.split(',')

/** A row above the bars. */
export interface AxisRow {
  unit: 'year' | 'month' | 'week' | 'day' | 'hour'
  step: number
  format(date: Date): string
}

export interface TimeAxis {
  start: Date
  end: Date
  /** From the coarsest to the finest. */
  rows: AxisRow[]
  /** Of a column of the finest row, in pixels. */
  columnWidth: number
}

export interface AxisSettings {
  /** From 10 to 22; a day is wider with a higher one. */
  zoom: number
  showsHours: boolean
  /** Days that are shown before the first task and after the last. */
  margin: number
  /** Pixels that there are to fill. */
  width: number
}

export const zoomLevels = { min: 10, max: 22 }

/** No page draws an axis of any length, and wrong dates such as the year 9999 happen. */
const longestAxis = 200_000
const firstDate = Date.UTC(1900, 0, 1)
const lastDate = Date.UTC(2200, 0, 1)
/** For the text behind the last bar. */
const roomForText = 140

export function hasPlace({ start, duration }: GanttTask): boolean {
  return start >= firstDate && start + duration <= lastDate
}

export function timeAxis(tasks: readonly GanttTask[], settings: AxisSettings, now: number): TimeAxis {
  const { showsHours, margin, width } = settings
  const placed = tasks.filter(hasPlace)
  const first = placed.reduce((time, { start }) => Math.min(time, start), placed.length ? Infinity : now)
  const last = placed.reduce((time, { start, duration }) => Math.max(time, start + duration), first)
  const wished = dayWidth(settings.zoom) * (showsHours ? 4 : 1)
  const days = Math.max((last - first) / DAY + 2 * margin + roomForText / wished, width / wished)
  const widthOfDay = Math.min(wished, longestAxis / days)
  const start = new Date(first - margin * DAY).setHours(0, 0, 0, 0)
  return {
    start: new Date(start),
    end: new Date(new Date(start + Math.ceil(days) * DAY).setHours(24, 0, 0, 0)),
    ...axisRows(widthOfDay, showsHours),
  }
}

function dayWidth(zoom: number): number {
  const level = Math.min(Math.max(zoom, zoomLevels.min), zoomLevels.max)
  return 56 * 1.3 ** (level - 20)
}

const yearOf = (date: Date) => `${date.getFullYear()}${isChinese() ? '年' : ''}`

function monthOfYear(date: Date): string {
  return isChinese()
    ? `${yearOf(date)} ${months[date.getMonth()] ?? ''}`
    : date.toLocaleDateString(dateLocale(), { month: 'long', year: 'numeric' })
}

function axisRows(width: number, showsHours: boolean): Pick<TimeAxis, 'rows' | 'columnWidth'> {
  const year: AxisRow = { unit: 'year', step: 1, format: yearOf }
  const month: AxisRow = { unit: 'month', step: 1, format: monthOfYear }
  const dayOfMonth = (date: Date) => String(date.getDate())
  const weekday = (date: Date) => `${dayOfMonth(date)} ${getLang(weekdays[date.getDay()] ?? '')}`

  const hours = [1, 2, 3, 4, 6, 12].find((step) => (width * step) / 24 >= 22)
  if (showsHours && hours) {
    const hour: AxisRow = { unit: 'hour', step: hours, format: (date) => String(date.getHours()) }
    const day: AxisRow = { unit: 'day', step: 1, format: weekday }
    return { rows: [month, day, hour], columnWidth: (width * hours) / 24 }
  }
  if (width >= 18) {
    const day: AxisRow = { unit: 'day', step: 1, format: width >= 52 ? weekday : dayOfMonth }
    return { rows: [month, day], columnWidth: width }
  }
  if (width >= 3.5)
    return { rows: [month, { unit: 'week', step: 1, format: dayOfMonth }], columnWidth: width * 7 }
  const shortMonth = (date: Date) => String(date.getMonth() + 1)
  return { rows: [year, { unit: 'month', step: 1, format: shortMonth }], columnWidth: width * 30.4 }
}
