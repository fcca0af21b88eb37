import { isOn, type ControlDescriptor } from '@common/design'

interface ChartFields {
  xfield?: unknown
  classfield?: unknown
  yfield?: unknown
  series?: { auto?: unknown; valuefield?: unknown; seriesfield?: unknown }
  seriesvalue?: ({ field?: unknown } | null)[]
}

/** The fields whose values a chart draws. One that was not chosen yet is blank. */
export function valueFields({ type, options }: ControlDescriptor): unknown[] {
  const { yfield, series, seriesvalue } = (options ?? {}) as ChartFields
  if (type !== 'chart-bar') return /pie|funnel|gauge|scatter/.test(type ?? '') ? [yfield] : []
  if (isOn(series?.auto)) return [series?.valuefield]
  return Array.isArray(seriesvalue) && seriesvalue.length ? seriesvalue.map((one) => one?.field) : ['']
}

/** The fields whose values name what a chart draws: its categories, and the series that it makes itself. */
export function nameFields({ type, options }: ControlDescriptor): unknown[] {
  const { xfield, classfield, series } = (options ?? {}) as ChartFields
  if (type === 'chart-scatter') return [xfield, classfield]
  return isOn(series?.auto) ? [xfield, series?.seriesfield] : [xfield]
}
