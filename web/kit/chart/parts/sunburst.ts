/*
 * Adds sunburst series to the common parts, with a continuous visual map for colouring by value.
 */
import { SunburstChart } from 'echarts/charts'
import { VisualMapContinuousComponent } from 'echarts/components'
import type { ChartParts } from '../option'
import { commonParts } from './common'

export const sunburstParts: ChartParts = [...commonParts, SunburstChart, VisualMapContinuousComponent]
