/*
 * Turns the loosely typed config of a calendar into settings that are complete, so that code which
 * draws needs no defaults of its own. Names of views are checked against a fixed list, switches go
 * through isOn, and missing texts become empty ones. The columns fall back on the field that
 * labels the resources.
 */
import { isOn, type ControlDescriptor } from '@common/design'
import { withUnit } from '@/kit/design-values'
import { get_Date, isDate } from '@/lib/format/dates'
import { textOf } from '@/lib/format/text'

/** A column of the area on the left, which lists the resources. */
export interface ResourceColumn {
  field: string
  title: string
  /**
   * Empty for a column that shares the remaining room equally with others like it.
   */
  width: string
}

/** What a design says about a calendar, but for its data. */
export interface CalendarSettings {
  /** By its stored name. */
  view: string
  /** The first date shown; today without one. */
  date: string
  /** The views that the toolbar offers. */
  views: { name: string; title: string }[]
  hasToolbar: boolean
  hasLines: boolean
  showsTimes: boolean
  canMove: boolean
  canResize: boolean
  areaWidth: string
  columns: ResourceColumn[]
  isExpanded: boolean
}

/**
 * The order here is that of the offered views, since readSettings only filters the list.
 */
const offered = [
  { setting: 'monthview', name: 'dayGridMonth', title: '月' },
  { setting: 'weekview', name: 'timeGridWeek', title: '周' },
  { setting: 'dayview', name: 'timeGridDay', title: '日' },
]

/**
 * A defview that is not among these becomes timeGridDay.
 */
const views = [
  ...['dayGridMonth', 'dayGridWeek', 'timeGridWeek', 'timeGridDay'],
  ...['resourceTimeline', 'resourceTimelineWeek', 'resourceTimelineMonth', 'resourceTimelineYear'],
]

export function readSettings(config: ControlDescriptor): CalendarSettings {
  const date = get_Date(config.curdate as string)
  const stored = Array.isArray(config.areafields) ? (config.areafields as Partial<ResourceColumn>[]) : []
  // With labelfield "room" and no areafields, there is one column for room, without title or
  // width.
  const columns = stored.length || !config.labelfield ? stored : [{ field: textOf(config.labelfield) }]
  return {
    view: views.find((name) => name === config.defview) ?? 'timeGridDay',
    date: isDate(date) ? date : '',
    views: offered.filter(({ setting }) => isOn(config[setting])).map(({ name, title }) => ({ name, title })),
    hasToolbar: !isOn(config.hidetool),
    hasLines: !isOn(config.noborder),
    showsTimes: isOn(config.displayeventtime),
    canMove: isOn(config.alloweventmove),
    canResize: isOn(config.alloweventresize),
    areaWidth: withUnit(config.areawidth) || 'max(30%, 132px)',
    columns: columns.map(({ field, title, width }: Partial<ResourceColumn>) => ({
      field: field && field === config.labelfieldid ? 'id' : textOf(field),
      title: textOf(title),
      width: withUnit(width),
    })),
    isExpanded: isOn(config.expanded),
  }
}
