/*
 * Adds the funnel series to the parts that charts share.
 */
import { FunnelChart } from 'echarts/charts'
import type { ChartParts } from '../option'
import { commonParts } from './common'

export const funnelParts: ChartParts = [...commonParts, FunnelChart]
