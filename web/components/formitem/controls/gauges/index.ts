/*
 * Registers the screen widgets that show figures, each with a view that is loaded on demand and a
 * list of faults. A fault is a pair of a condition and a message, and a widget with several true
 * conditions reports only the first, so the order of the pairs matters. All but the ring also take
 * the click script.
 */
import { isEmptyText } from '@common/blank'
import { isOn, type ControlDescriptor } from '@common/design'
import { clickEvents } from '@/components/screencontrol/events'
import { hasNoSource } from '@/components/screencontrol/screen-widget'
import { screenControl } from '../screen-control'

/** The widgets of big screens that show one figure or a few. */

export const percentguage = screenControl({
  type: 'percentguage',
  view: () => import('@/components/screencontrol/percentguage/PercentGauge.vue'),
  events: clickEvents,
  // A fixed number is enough without a data source, so both must be lacking before this is a
  // fault.
  faults: (config) => [[hasNoSource(config) && isEmptyText(config.numtext), '百分比圆环控件数据源未设置']],
})

const circlePanel = screenControl({
  type: 'circle',
  view: () => import('@/components/screencontrol/circle/CirclePanel.vue'),
  events: clickEvents,
  // Without isbind the panel shows fixed text and needs no settings. With isbind on and a data
  // source but neither field, only the missing number field is reported, as it stands before the
  // content field.
  faults(config) {
    const { isbind, numfield, field } = config
    if (!isOn(isbind)) return []
    return [
      [hasNoSource(config), '圆环控件数据源未设置'],
      [isEmptyText(numfield), '圆环控件数值字段未设置'],
      [isEmptyText(field), '圆环控件内容字段未设置'],
    ]
  },
})

/**
 * Adds the flag to the finished control; the spread makes a copy, so circlePanel itself stays as
 * it was.
 */
export const circle = { ...circlePanel, fitsContent: true }

export const ring = screenControl({
  type: 'ring',
  view: () => import('@/components/screencontrol/ring/ActiveRingView.vue'),
  waitForRows: true,
  isWhole: true,
  faults: (config) => [
    [hasNoSource(config), '胶囊图数据源为空'],
    [isEmptyText(config.namefield), '胶囊图名称字段未设置'],
    [isEmptyText(config.valuefield), '胶囊图值字段未设置'],
  ],
})

/**
 * Takes the widget's name first and returns the check, so water and percent share the rules but
 * not the wording: 水位图 without a value field gives 水位图值字段未设置.
 */
const poolFaults = (name: string) => (config: ControlDescriptor) =>
  [
    [hasNoSource(config), `${name}数据源为空`],
    [isEmptyText(config.valuefield), `${name}值字段未设置`],
  ] as const

export const water = screenControl({
  type: 'water',
  view: () => import('@/components/screencontrol/water/WaterLevel.vue'),
  events: clickEvents,
  faults: poolFaults('水位图'),
})

export const percent = screenControl({
  type: 'percent',
  view: () => import('@/components/screencontrol/percent/ProgressPool.vue'),
  events: clickEvents,
  faults: poolFaults('进度池'),
})
