import type { WidgetEntry } from '@/components/widgets/widget'
import { inPixels } from '@/kit/design-values'
import { widgetControl } from '../widget-control'
import { startBars, startScatter } from './checks'
import { chartEvents } from './events'
import { valueFields } from './value-fields'

/** All charts that draw one data set, once it is there. */
const chart = (type: string, view: WidgetEntry['view'], start?: WidgetEntry['start']) =>
  widgetControl({
    type,
    view,
    rows: { code: 'options.datasource', isWhole: true, values: valueFields },
    waitForRows: true,
    heightOf: ({ options }) => inPixels(options?.height) || 400,
    events: chartEvents,
    start,
  })

export const barChart = chart('chart-bar', () => import('@/components/chart/bar'), startBars)
export const pieChart = chart('chart-pie', () => import('@/components/chart/pie'))
export const funnelChart = chart('chart-funnel', () => import('@/components/chart/funnel'))
export const gaugeChart = chart('chart-gauge', () => import('@/components/chart/gauge'))
export const sunburstChart = chart('chart-sunburst', () => import('@/components/chart/sunburst'))
export const radarChart = chart('chart-radar', () => import('@/components/chart/radar'))
export const scatterChart = chart('chart-scatter', () => import('@/components/chart/scatter'), startScatter)
export const treeChart = chart('chart-tree', () => import('@/components/chart/tree'))
