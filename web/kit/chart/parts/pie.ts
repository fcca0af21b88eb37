/*
 * Adds the pie series to the parts that charts share.
 */
import { PieChart } from 'echarts/charts'
import type { ChartParts } from '../option'
import { commonParts } from './common'

export const pieParts: ChartParts = [...commonParts, PieChart]
