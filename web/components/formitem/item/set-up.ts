import { watch } from 'vue'
import type { ControlDescriptor } from '@common/design'
import { fieldOf } from '@common/fields/field'
import { say } from '@common/sentence'
import { asMarkup } from '@/kit/escape'
import { wordsOf } from '@/kit/markup-text'
import { toast } from '@/lib/messages'
import { getLang } from '@/lib/translation'
import { enterFilter } from '@/components/host/load/filters'
import type { ControlDefinition } from '../control'
import { missingRowSource } from '../controls/row-source'
import type { ItemSteps } from '../renderers'
import { labelClick, visibleFormula } from './events'
import { addScripts } from './scripts'
import { optionsOf, textOf, type FormItem } from './item'

/** The first drawing shows all this already, so that no field is drawn twice. */
function prepare(item: FormItem): void {
  addScripts(item, [visibleFormula])
  addPlaceholder(item)
  const { config, control } = item
  if (control.value && config.field) prepareValue(item, config.field)
}

/** Phones say in an empty box what belongs there. */
export function addPlaceholder({ config, control, ismobile }: FormItem): void {
  const asksFor = control.value && fieldOf(config).input?.asksFor
  if (!asksFor || !ismobile || textOf(optionsOf(config).placeholder)) return
  const title = textOf(config.title)
  const placeholder = wordsOf(getLang(asksFor === 'choice' ? say`请选择${title}` : say`请输入${title}`))
  config.options = { ...config.options, placeholder }
}

/** A design that misses a setting is told to its user. */
function setUp(item: FormItem): void {
  if (!checkBinding(item)) return
  addScripts(item, [labelClick])
  addOwnScripts(item)
  item.progressVisible = true
  if (!item.parentrow) return
  // A refresh may bring another row to its place.
  watch(
    () => item.formdata,
    (row = {}) => (item.currentitem = row),
    { immediate: true },
  )
}

export const isUnbound = (config: ControlDescriptor, { value }: ControlDefinition): boolean =>
  value !== undefined && fieldOf(config).input?.asksFor !== undefined && !config.field

/** Tells what an input is not bound to. False: its set-up ends there. */
export function checkBinding(item: FormItem): boolean {
  const { config, control } = item
  if (isUnbound(config, control)) toast.warning(say`控件[${textOf(config.name)}]未绑定数据源字段`)
  const gap = missingRowSource(item.config)
  if (gap) toast.note(say`控件[${textOf(config.name)}]${gap}`)
  return !gap
}

/** Makes methods of the scripts of its type; a setting that is missing is told in their place. */
export function addOwnScripts(item: FormItem): void {
  const { config, control } = item
  const lack = control.lacks?.(config)
  if (!lack) return addScripts(item, control.events ?? [])
  console.error(lack.text)
  toast[lack.tone](asMarkup(lack.text))
}

/** The items of forms. */
export const formItems: ItemSteps = { prepare, setUp, isUnbound }

/** A control that a script has added comes without an entry. */
function prepareValue({ target, filtering, config, form }: FormItem, field: string): void {
  if (field in target) return
  target[field] = null
  if (filtering) enterFilter(form, config, target)
}
