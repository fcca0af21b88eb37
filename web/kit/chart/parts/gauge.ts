/*
 * Adds the gauge series to the parts that charts share.
 */
import { GaugeChart } from 'echarts/charts'
import type { ChartParts } from '../option'
import { commonParts } from './common'

export const gaugeParts: ChartParts = [...commonParts, GaugeChart]
