/*
 * Puts bar and line series, the grid they stand in and their marks on top of the common parts.
 */
import { BarChart, LineChart } from 'echarts/charts'
import { GridComponent, MarkLineComponent, MarkPointComponent } from 'echarts/components'
import type { ChartParts } from '../option'
import { commonParts } from './common'

export const barParts: ChartParts = [
  ...commonParts,
  BarChart,
  LineChart,
  GridComponent,
  MarkLineComponent,
  MarkPointComponent,
]
