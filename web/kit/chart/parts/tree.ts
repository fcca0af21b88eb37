/*
 * Adds the tree series to the parts that charts share.
 */
import { TreeChart } from 'echarts/charts'
import type { ChartParts } from '../option'
import { commonParts } from './common'

export const treeParts: ChartParts = [...commonParts, TreeChart]
