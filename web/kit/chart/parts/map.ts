import { MapChart } from 'echarts/charts'
import { VisualMapContinuousComponent } from 'echarts/components'
import { registerMap, use } from 'echarts/core'
import type { ChartParts } from '../option'
import { commonParts } from './common'

export const mapParts: ChartParts = [...commonParts, MapChart, VisualMapContinuousComponent]

/** Outlines for charts that name this map. */
export function addMap(name: string, outlines: object): void {
  use([MapChart])
  registerMap(name, outlines as Parameters<typeof registerMap>[1])
}
