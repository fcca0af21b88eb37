/*
 * Finds the settings that a bar or scatter chart lacks and tells of them when the chart starts.
 * Both start functions compile first. A bar chart is marked only if nothing is lacking, while a
 * scatter chart is marked in any case.
 */
import { isEmptyText } from '@common/blank'
import { isOn, type ControlDescriptor } from '@common/design'
import { asText } from '@common/heard'
import { say } from '@common/sentence'
import type { StartSteps, Widget } from '@/components/widgets/widget'
import { alertBox } from '@/lib/messages'

/** A bar chart that makes its series itself has to know two fields. */
export function unsetBars({ name = '', options }: ControlDescriptor): string | undefined {
  const series = (options?.series ?? {}) as Record<string, unknown>
  if (!isOn(series.auto)) return undefined
  // One lack is told at a time: with both fields empty the series field is named, and the value
  // field only after that is filled.
  if (isEmptyText(series.seriesfield)) return asText(say`柱状图${name}[序列字段名]未设置`)
  return isEmptyText(series.valuefield) ? asText(say`柱状图${name}[序列值字段]]未设置`) : undefined
}

export function startBars({ config }: Widget, { compile, mark }: StartSteps): void {
  compile()
  const lack = unsetBars(config)
  if (lack) void alertBox(lack)
  else mark()
}

/** Only a blank text is told of; a setting that was never made is none. */
function lacksOfScatter({ name, title, options }: ControlDescriptor): string[] {
  const { xfield, yfield, datasource } = options ?? {}
  return [
    [xfield, '未设置X轴字段'],
    [yfield, '未设置Y轴字段'],
    [datasource, '未设置数据源'],
  ]
    .filter(([setting]) => typeof setting === 'string' && !setting.trim())
    .map(([, lack]) => asText(say`控件名称[${name || title || ''}]${String(lack)}`))
}

/**
 * Gives the first lack alone, or undefined if there is none, whereas startScatter tells of each.
 */
export const unsetScatter = (config: ControlDescriptor) => lacksOfScatter(config)[0]

export function startScatter({ config }: Widget, { compile, mark }: StartSteps): void {
  compile()
  // Chaining the promises opens a box only after the one before it is done, so three lacks give
  // three boxes in turn. The mark below does not wait for them.
  void lacksOfScatter(config).reduce<Promise<unknown>>(
    (before, lack) => before.then(() => alertBox(lack)),
    Promise.resolve(),
  )
  mark()
}
