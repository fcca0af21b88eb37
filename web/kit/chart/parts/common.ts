import { TitleComponent, TooltipComponent } from 'echarts/components'
import { LabelLayout } from 'echarts/features'
import { CanvasRenderer } from 'echarts/renderers'
import type { ChartParts } from '../option'
import { legendPart } from './legend'

/** What nearly every chart has. */
export const commonParts: ChartParts = [
  CanvasRenderer,
  LabelLayout,
  legendPart,
  TitleComponent,
  TooltipComponent,
]
