import { compileScript, type Script } from '@/lib/scripts/compile'
import { number, text } from './settings'

/** The smallest and the largest value of the data. */
export interface Extent {
  min: number
  max: number
}

const expressions = new Map<string, Script | undefined>()

/**
 * A bound of an axis. Designs give it as an expression over `value`, the extent of the data; without one, or where it
 * gives no number, the chart's own holds.
 */
export function bound(expression: unknown, own: (extent: Extent) => number): (extent: Extent) => number {
  const body = text(expression)
  if (!body) return own
  if (!expressions.has(body)) expressions.set(body, compile(body))
  const script = expressions.get(body)
  return (extent) => number(script?.({ ...extent })) ?? own(extent)
}

function compile(body: string): Script | undefined {
  let isTold = false
  return compileScript({
    owner: '坐标轴',
    name: '范围',
    params: ['value'],
    body: `return ${body}`,
    onCompileError: () => undefined,
    // It runs whenever the chart is measured.
    onError(error) {
      if (!isTold) console.error(`坐标轴范围[${body}]执行错误`, error)
      isTold = true
    },
  })
}
