import { isBlank } from '@common/blank'
import type { ControlDescriptor } from '@common/design'
import { fieldOf } from '@common/fields/field'
import { say } from '@common/sentence'
import { alertBox } from '@/lib/messages'
import { failureText } from '@/lib/request/failure'
import { getLang } from '@/lib/translation'

/** A rule of one head field. Scripts write rules of their own, some without a validator. */
export interface Rule {
  required: boolean
  validator?(rule: unknown, value: unknown, callback: (error?: Error) => void): void
  trigger?: 'blur'
  type?: 'number' | 'string'
  message?: string
}

export interface Demands {
  /** The field is marked as required. */
  required: boolean
  mustFill: boolean
  isEmpty(value: unknown): boolean
  /** Told each finding as the list of all findings shows it. */
  note(finding: string): void
}

/** Nothing was entered or chosen: fields for several choices begin with an empty list. 0 and false are values. */
export const isUnfilled = (value: unknown): boolean =>
  isBlank(value) || (Array.isArray(value) && String(value) === '')

/** Scripts that say themselves what must be filled count 0 and false as empty, too. */
export const isUnfilledOrZero = (value: unknown): boolean =>
  isUnfilled(value) || value === 0 || value === false

export function ruleOf(control: ControlDescriptor, { required, mustFill, isEmpty, note }: Demands): Rule {
  const title = control.title ?? ''
  return {
    required,
    trigger: 'blur',
    type: fieldOf(control).holds === 'number' ? 'number' : 'string',
    validator(_rule, value, callback) {
      const problem = mustFill && isEmpty(value) ? '不能为空' : formFault(control, value)
      if (!problem) return callback()
      const [name, found] = [getLang(title), getLang(problem)]
      note(`[${name}] ${found}`)
      callback(new Error(/^\w/.test(found) ? `${name} ${found}` : name + found))
    },
  }
}

/** What is wrong with the form of a value by the pattern of its input. */
export const formFault = (control: ControlDescriptor, value: unknown): string =>
  matches(control, value) ? '' : '格式不正确'

/** A pattern that can't be read is the designer's fault and stops nobody. */
function matches(control: ControlDescriptor, value: unknown): boolean {
  const { pattern } = fieldOf(control)
  if (!pattern || isUnfilled(value)) return true
  try {
    return new RegExp(pattern).test(String(value))
  } catch (error) {
    void alertBox(say`${control.title ?? ''}正则表达式不正确${failureText(error)}`)
    return true
  }
}

/** What the rules of a field say about its value; empty when they are content. */
export function findError(rules: Rule | Rule[] | undefined, value: unknown): string {
  for (const rule of [rules ?? []].flat()) {
    const error = errorOf(rule, value)
    if (error) return error
  }
  return ''
}

function errorOf(rule: Rule, value: unknown): string {
  if (!rule.validator) return rule.required && isUnfilled(value) ? rule.message || getLang('不能为空') : ''
  let found = ''
  try {
    rule.validator(rule, value, (error) => {
      if (error) found ||= failureText(error)
    })
  } catch (error) {
    console.error('校验规则执行错误', error)
    found = failureText(error)
  }
  return found
}
