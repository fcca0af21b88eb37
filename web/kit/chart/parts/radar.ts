/*
 * Adds radar series, their coordinate system and a continuous visual map to the common parts.
 */
import { RadarChart } from 'echarts/charts'
import { RadarComponent, VisualMapContinuousComponent } from 'echarts/components'
import type { ChartParts } from '../option'
import { commonParts } from './common'

export const radarParts: ChartParts = [
  ...commonParts,
  RadarChart,
  RadarComponent,
  VisualMapContinuousComponent,
]
