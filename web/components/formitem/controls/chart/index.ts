/*
 * Defines the chart controls, which differ only in type, drawing module and checks. Each waits for
 * the whole data set named in options.datasource before it is drawn. Bar and scatter charts bring
 * checks of their settings as well.
 */
import type { WidgetEntry } from '@/components/widgets/widget'
import { inPixels } from '@/kit/design-values'
import type { ControlDefinition } from '../../control'
import { drawnBy, widgetControl } from '../widget-control'
import { startBars, startScatter, unsetBars, unsetScatter } from './checks'
import { chartEvents } from './events'
import { nameFields, valueFields } from './value-fields'

/** All charts that draw one data set, once it is there. */
function chart(
  type: string,
  view: WidgetEntry['view'],
  checks: Pick<WidgetEntry, 'unset' | 'start'> = {},
): ControlDefinition {
  // The checks are spread last, so a chart without any simply has no unset or start.
  const control = widgetControl({
    type,
    view,
    rows: { code: 'options.datasource', isWhole: true, values: valueFields },
    waitForRows: true,
    // A height that comes out as zero or nothing becomes 400, the same as the default in the
    // design.
    heightOf: ({ options }) => inPixels(options?.height) || 400,
    events: chartEvents,
    ...checks,
  })
  // The same valueFields also goes into rows above, so both agree on which fields hold values.
  return drawnBy(control, valueFields, nameFields)
}

export const barChart = chart('chart-bar', () => import('@/components/chart/bar'), {
  unset: unsetBars,
  start: startBars,
})
export const pieChart = chart('chart-pie', () => import('@/components/chart/pie'))
export const funnelChart = chart('chart-funnel', () => import('@/components/chart/funnel'))
export const gaugeChart = chart('chart-gauge', () => import('@/components/chart/gauge'))
export const sunburstChart = chart('chart-sunburst', () => import('@/components/chart/sunburst'))
export const radarChart = chart('chart-radar', () => import('@/components/chart/radar'))
/**
 * Its start function marks the chart even when settings are lacking, unlike that of the bar chart.
 */
export const scatterChart = chart('chart-scatter', () => import('@/components/chart/scatter'), {
  unset: unsetScatter,
  start: startScatter,
})
export const treeChart = chart('chart-tree', () => import('@/components/chart/tree'))
