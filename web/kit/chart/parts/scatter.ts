/*
 * Adds scatter series and the grid they are plotted on to the common parts.
 */
import { ScatterChart } from 'echarts/charts'
import { GridComponent } from 'echarts/components'
import type { ChartParts } from '../option'
import { commonParts } from './common'

export const scatterParts: ChartParts = [...commonParts, ScatterChart, GridComponent]
