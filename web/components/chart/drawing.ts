import type { ControlDescriptor } from '@common/design'
import type { ChartOption } from '@/kit/chart/option'

/** What a chart is drawn from. */
export interface ChartSource {
  config: ControlDescriptor
  /** What its data set holds: mostly a list of rows, and never to be written. */
  rows: unknown
  /** The code for a name, where rows have names in place of codes. */
  stored?(name: unknown): unknown
  /** On a designer's canvas, with examples in place of rows. */
  bdev: boolean
  /** On a part of the page that is dark in every theme, such as a big screen. */
  isOnDark?: boolean
  /** Colours for names, which have those that they had before. */
  coloursOf?(names: readonly string[], palette?: readonly string[]): string[] | undefined
  /** Of the chart, in pixels; undefined before it has one. */
  width?: number
}

export interface Drawing {
  /** For the drawing library. Without it there is nothing to show. */
  option?: ChartOption
  /** What the rows hold and the drawing can't show. */
  note?: string
  /**
   * What scripts get as `data` of a clicked element. The option holds bare values, because the library copies all of it
   * with every drawing; without this function scripts get what the option holds.
   */
  pointAt?(series: number, index: number): unknown
}

export type Draw = (source: ChartSource) => Drawing
