import type { EChartsOption } from 'echarts'
import type { use } from 'echarts/core'

export type ChartOption = EChartsOption

/** Parts of the library. Each chart brings its own from `parts`, so that a page loads no others. */
export type ChartParts = readonly Extract<Parameters<typeof use>[0], unknown[]>[number][]
