import { MapChart } from 'echarts/charts'
import { VisualMapContinuousComponent } from 'echarts/components'
import { color, registerMap, use } from 'echarts/core'
import type { ChartParts } from '../option'
import { commonParts } from './common'

export const mapParts: ChartParts = [...commonParts, MapChart, VisualMapContinuousComponent]

/** Whether dark names can be read on it. */
export const isLight = (colour: string): boolean => color.lum(colour, 0) > 0.5

/** Outlines for charts that name this map. */
export function addMap(name: string, outlines: object): void {
  use([MapChart])
  registerMap(name, outlines as Parameters<typeof registerMap>[1])
}
