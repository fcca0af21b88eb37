import type { ControlDescriptor } from '@common/design'
import { asMarkup } from '@/kit/escape'
import { alertBox, error as warn, msg } from '@/lib/messages'
import { failureText } from '@/lib/request/failure'
import { compileScript } from '@/lib/scripts/compile'
import { isBlank, textOf, type FormItem } from './item'

/** A key of a control's descriptor that holds a script, and the method which it becomes. */
export interface EventScript {
  key: string
  /** "{key}" and "{name}" stand for those of the descriptor. */
  method: string
  params?: readonly string[]
  /** The script may wait for answers. */
  async?: boolean
  /** Empty text makes no method. */
  filled?: boolean
  /** Lives on the host instead of on the item. */
  onHost?: boolean
  /** Only where it holds. */
  when?(config: ControlDescriptor): boolean
  /** What the user reads before the reason when the text is no script; "{name}" and "{text}" as above. */
  fault: string
  /** A small message in place of a box, for scripts that every drawing of the form meets. */
  lightly?: boolean
  /** The caller deals with what the script throws; otherwise the user is told. */
  throws?: boolean
}

export const visibleFormula: EventScript = {
  key: 'visibleformula',
  method: 'visible_formula1',
  params: ['row'],
  filled: true,
  fault: '控件 [{name}] 显示表达式代码错误,原因:',
  lightly: true,
  throws: true,
}

export const labelClick: EventScript = {
  key: 'labelclickevent',
  method: 'label_{key}_click',
  params: ['config'],
  async: true,
  fault: '挂载字段标签[{name}]点击事件出错:',
}

const put = (template: string, config: ControlDescriptor) =>
  template.replace(/\{(\w+)\}/g, (_whole, key: string) => textOf(config[key]))

/** Makes the methods of a descriptor's scripts. Each is on its own: a broken one is shown and the others work. */
export function compileEvents(
  item: FormItem,
  events: readonly EventScript[],
  config: ControlDescriptor = item.config,
): void {
  for (const event of events) {
    const text = config[event.key]
    if (text === undefined || text === null || (event.filled && isBlank(textOf(text).trim()))) continue
    if (event.when && !event.when(config)) continue
    const name = put(event.method, config)
    const script = compileScript({
      owner: config.name ?? config.type ?? '',
      name,
      params: event.params,
      body: textOf(text),
      async: event.async,
      host: event.onHost ? undefined : item,
      onCompileError: ({ message }) => {
        const fault = put(event.fault, config) + message
        if (event.lightly) warn(asMarkup(fault))
        else void alertBox(fault)
      },
      onError: event.throws ? logOnce(name) : undefined,
    })
    if (script) Reflect.set(event.onHost ? item.form : item, name, script)
  }
}

/** For what the script of a click throws. */
export function tellClickFault(error: unknown): void {
  console.error('自定义代码错误,原因:', error)
  msg(asMarkup(`自定义代码错误,原因:${failureText(error)}`))
}

/** Formulas run with every drawing: the first failure says enough. */
function logOnce(name: string): (error: unknown) => never {
  let isLogged = false
  return (error) => {
    if (!isLogged) console.error(`脚本[${name}]执行错误`, error)
    isLogged = true
    throw error
  }
}
