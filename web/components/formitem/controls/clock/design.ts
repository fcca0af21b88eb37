/*
 * Describes the digital clock and the countdown for the designer. Both are put together from the
 * same groups of rows and the same starting look; the countdown leaves out the rows for the date
 * and for showing either part. The rows for placing them shrink from forms to portal pages to big
 * screens.
 */
import { defineDesign } from '@/components/designer/core/control-design'
import {
  display,
  distances,
  nameRow,
  position,
  rowsAt,
  titleRow,
} from '@/components/designer/panel/common-rows'
import {
  buttons,
  colour,
  number,
  onOff,
  type PanelRow,
  type EventRow,
} from '@/components/designer/panel/rows'

const place: readonly PanelRow[] = [
  nameRow,
  titleRow,
  { label: '宽度', path: 'width' },
  display,
  position,
  ...distances,
]

/**
 * `rowsAt` picks rows by their path. The screen's list is picked from the portal's, so a path
 * dropped here is gone there too.
 */
const portalPlace = rowsAt(place, 'title', 'width', 'position', 'top', 'left', 'right')
const screenPlace = rowsAt(portalPlace, 'width', 'position', 'top', 'left', 'right')

const dateLook: readonly PanelRow[] = [
  { label: '日期字体颜色', path: 'datecolor', editor: colour() },
  { label: '日期字体大小', path: 'datesize' },
  { label: '日期字体粗细', path: 'dateweight', editor: number() },
]

const timeLook: readonly PanelRow[] = [
  { label: '时间字体颜色', path: 'timecolor', editor: colour() },
  { label: '时间字体大小', path: 'timesize' },
  { label: '时间字体粗细', path: 'timeweight', editor: number() },
]

const align: PanelRow = {
  label: '对齐方式',
  path: 'align',
  editor: buttons(['left', '左'], ['center', '中'], ['right', '右']),
}

const clockRows: readonly PanelRow[] = [
  ...dateLook,
  ...timeLook,
  { label: '显示日期', path: 'showdate', editor: onOff() },
  { label: '显示时间', path: 'showtime', editor: onOff() },
  align,
]

/**
 * The key must stay equal to the one in `timerEvents`, under which the script is run.
 */
const timerEvent: EventRow = { key: 'stopevent', label: '计时结束事件', title: '计时结束事件,参数:config' }

/**
 * Sizes carry their unit as text, whereas weights are numbers, in line with the number editors of
 * their rows.
 */
const look = {
  position: 'relative',
  left: '',
  top: '',
  right: '',
  datecolor: 'blue',
  datesize: '24px',
  datepadding: '5px',
  dateweight: 200,
  timecolor: 'blue',
  timesize: '80px',
  timeweight: 200,
  showdate: true,
  showtime: true,
  align: 'center',
  width: '100%',
}

const defaults = { icon: 'icon iconfont qelu-RectangleCopy211', ...look, options: {} }
const clockNames = { title: '数字时钟', text: '数字时钟' }
const clockDefaults = { ...clockNames, ...defaults }

/**
 * On screens the defaults are put together anew from names and look, with `cols` but without icon
 * or `options`.
 */
export const clock = defineDesign({
  type: 'clock',
  defaults: clockDefaults,
  preview: { raised: true },
  variants: {
    portal: { preview: { labelled: true, raised: true } },
    screen: { defaults: { ...clockNames, ...look, cols: [] } },
  },
  rows: {
    form: [...place, ...clockRows],
    portal: [...portalPlace, ...clockRows],
    screen: [...screenPlace, ...clockRows],
  },
})

/**
 * `stopevent` is offered on forms and screens; the portal has rows but no events.
 */
export const timer = defineDesign({
  type: 'timer',
  defaults: {
    title: '倒计时',
    text: '倒计时',
    ...defaults,
  },
  preview: { raised: true },
  rows: {
    form: [...place, ...timeLook, align],
    portal: [...portalPlace, ...timeLook, align],
    screen: [...screenPlace, ...timeLook, align],
  },
  events: { form: [timerEvent], screen: [timerEvent] },
})
