import { isEmptyText } from '@common/blank'
import { isOn } from '@common/design'
import { say } from '@common/sentence'
import type { StartSteps, Widget } from '@/components/widgets/widget'
import { alertBox } from '@/lib/messages'

/** A bar chart that makes its series itself has to know two fields. */
export function startBars({ config }: Widget, { compile, mark }: StartSteps): void {
  compile()
  const series = (config.options?.series ?? {}) as Record<string, unknown>
  const name = config.name ?? ''
  if (isOn(series.auto)) {
    if (isEmptyText(series.seriesfield)) return void alertBox(say`柱状图${name}[序列字段名]未设置`)
    if (isEmptyText(series.valuefield)) return void alertBox(say`柱状图${name}[序列值字段]]未设置`)
  }
  mark()
}

/** Only a blank text is told of; a setting that was never made is none. */
export function startScatter({ config }: Widget, { compile, mark }: StartSteps): void {
  compile()
  const { xfield, yfield, datasource } = config.options ?? {}
  const faults = [
    [xfield, '未设置X轴字段'],
    [yfield, '未设置Y轴字段'],
    [datasource, '未设置数据源'],
  ].filter(([setting]) => typeof setting === 'string' && !setting.trim())
  void faults.reduce<Promise<unknown>>(
    (before, [, fault]) =>
      before.then(() => alertBox(say`控件名称[${config.name || config.title || ''}]${String(fault)}`)),
    Promise.resolve(),
  )
  mark()
}
