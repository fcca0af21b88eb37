import { isBlank } from '@common/blank'
import { firstChoice, isOn, type ControlDescriptor, type FormDesign } from '@common/design'
import { fieldOf } from '@common/fields/field'
import { hasDefault } from '@/components/host/record/defaults'
import { amongChoices } from '@/components/host/record/offered'
import { textOf } from '@/lib/format/text'
import { isFilledBy } from './lost-sources'
import { textAbout } from './unstored-fields'

/** What keeps the choices of inputs and columns from being chosen, or from being read elsewhere. */
export function choiceGaps(inputs: readonly ControlDescriptor[], design: FormDesign): string[] {
  // Scripts may bring others.
  const fixed = isFilledBy(design, 'options') ? [] : inputs
  return [
    textAbout('{0} 的选项没有值，或与其他选项的值相同，选中后不能正确保存', inputs.filter(hasUnclearChoices)),
    textAbout('{0} 的默认值不是可选的项目，不起作用', fixed.filter(hasLostDefault)),
    textAbout('{0} 没有可选的项目，无法填写（“枚举显示”只用于显示）', fixed.filter(hasNoChoices)),
  ]
}

export function choicesIn(input: ControlDescriptor): { label?: string; value?: unknown }[] | undefined {
  const { choicesFrom, settings } = fieldOf(input)
  if (choicesFrom !== 'design') return undefined
  return Array.isArray(settings.options) ? settings.options : []
}

/** Some can't be chosen, or become another one. An empty value asks a filter for everything. */
function hasUnclearChoices(input: ControlDescriptor): boolean {
  const { trueval, falseval } = fieldOf(input).settings
  if (!isBlank(trueval) && textOf(trueval) === textOf(falseval)) return true
  const values = choicesIn(input)?.map(({ value }) => textOf(value)) ?? []
  return new Set(values).size < values.length || (values.includes('') && !isOn(input.isfilter))
}

/** The one that it came with is nobody's. */
function hasLostDefault(input: ControlDescriptor): boolean {
  const [choices = [], text] = [choicesIn(input), textOf(input.options?.defaultValue)]
  const isMeant = hasDefault(input) && text !== firstChoice && !text.includes('@@')
  return choices.length > 0 && isMeant && isBlank(amongChoices(text, choices, input))
}

function hasNoChoices(input: ControlDescriptor): boolean {
  const { isOpen, settings } = fieldOf(input)
  return isOpen && !isOn(settings.bcreate) && choicesIn(input)?.length === 0
}
