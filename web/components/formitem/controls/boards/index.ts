/*
 * Registers three big-screen boards as controls, each with a view imported on demand and a list of
 * faults to look for in its settings. A fault is a pair: whether it applies, and the text to show
 * for it. The ranking also has its own start, which checks for faults itself before it compiles
 * and marks the widget.
 */
import { isEmptyText } from '@common/blank'
import { isOn, type ControlDescriptor } from '@common/design'
import { widgetRows } from '@/components/widgets/widget'
import { columnsOf } from '@/components/screencontrol/scrolltable/board'
import { hasNoSource } from '@/components/screencontrol/screen-widget'
import { alertBox } from '@/lib/messages'
import type { EventScript } from '@/lib/scripts/events'
import { screenControl } from '../screen-control'

/** The widgets of big screens that list the rows of a data set. */

const fieldFaults = (config: ControlDescriptor, name: string) =>
  [
    [isEmptyText(config.namefield), `${name}名称字段未设置`],
    [isEmptyText(config.valuefield), `${name}值字段未设置`],
  ] as const

export const capsule = screenControl({
  type: 'capsule',
  view: () => import('@/components/screencontrol/capsule/CapsuleBars.vue'),
  waitForRows: true,
  isWhole: true,
  // The missing source stands first, ahead of the missing fields.
  faults: (config) => [[hasNoSource(config), '胶囊图数据源为空'], ...fieldFaults(config, '胶囊图')],
})

const rankingFaults = (config: ControlDescriptor) => fieldFaults(config, '轮播图表')

export const scrollranking = screenControl({
  type: 'scrollranking',
  view: () => import('@/components/screencontrol/scrollranking/RankingBoard.vue'),
  waitForRows: true,
  isWhole: true,
  faults: rankingFaults,
  // Replaces the usual course for the ranking: without rows, and not bound to a parent, it skips
  // the check but still compiles and marks.
  start(widget, { compile, mark }) {
    // One without rows keeps quiet.
    const isQuiet = !widgetRows(widget).length && !isOn(widget.config.isbindparent)
    // Takes the first pair that applies; with both fields empty, only the name field is reported.
    const fault = isQuiet ? undefined : rankingFaults(widget.config).find(([isFault]) => isFault)
    // Returning here means a faulty ranking is neither compiled nor marked.
    if (fault) return void alertBox(fault[1])
    compile()
    mark()
  },
})

/**
 * Scripts get the values under these names by position, so the order must match what the table
 * hands over.
 */
const clickEvent: EventScript = {
  key: 'clickevent',
  method: 'itemClick1',
  params: ['row', 'cell', 'rowindex', 'colindex'],
}

export const scrolltable = screenControl({
  type: 'scrolltable',
  view: () => import('@/components/screencontrol/scrolltable/ScrollTable.vue'),
  waitForRows: true,
  events: [clickEvent],
  faults: (config) => [[columnsOf(config).some(({ field }) => isEmptyText(field)), '轮播表列字段名未设置']],
})
