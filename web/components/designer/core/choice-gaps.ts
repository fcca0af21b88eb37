import { isOn, type ControlDescriptor, type FormDesign } from '@common/design'
import { fieldOf } from '@common/fields/field'
import { textOf } from '@/lib/format/text'
import type { DataSource } from './data-source'
import { isFilledBy } from './lost-sources'
import { titleOf } from './tree'
import { textAbout } from './unstored-fields'

/** What keeps the choices of inputs and columns from being chosen, or from being read elsewhere. */
export function choiceGaps(
  inputs: readonly ControlDescriptor[],
  design: FormDesign,
  dataSources: readonly DataSource[],
): string[] {
  const empty = isFilledBy(design, 'options') ? [] : inputs.filter(hasNoChoices)
  return [
    textAbout(
      '{0} 的选择项目没有值，或与其他项目的值相同，选中后不能正确保存',
      inputs.filter(hasUnclearChoices).map(titleOf),
    ),
    textAbout('{0} 没有可选的项目，无法填写（“枚举显示”只用于显示）', empty.map(titleOf)),
    textAbout(
      '{0} 的部分选择项目不在数据模型中，列表里显示的是值，而不是名称',
      inputs.filter((input) => hasOwnNames(input, dataSources)).map(titleOf),
    ),
  ]
}

function choicesIn(input: ControlDescriptor): { label?: string; value?: unknown }[] | undefined {
  const { choicesFrom, settings } = fieldOf(input)
  if (choicesFrom !== 'design') return undefined
  return Array.isArray(settings.options) ? settings.options : []
}

/** Some can't be chosen, or become another one. An empty value asks a filter for everything. */
function hasUnclearChoices(input: ControlDescriptor): boolean {
  const values = choicesIn(input)?.map(({ value }) => textOf(value)) ?? []
  return new Set(values).size < values.length || (values.includes('') && !isOn(input.isfilter))
}

function hasNoChoices(input: ControlDescriptor): boolean {
  const { isOpen, settings } = fieldOf(input)
  return isOpen && !isOn(settings.bcreate) && choicesIn(input)?.length === 0
}

/** Lists name what a record holds by the choices of its data model. */
function hasOwnNames(input: ControlDescriptor, dataSources: readonly DataSource[]): boolean {
  const table = input.type === undefined ? 'vobody' : 'vohead'
  const field = dataSources
    .flatMap(({ type, cols }) => (type === table ? cols : []))
    .find((one) => input.field && one.field === input.field) as ControlDescriptor | undefined
  if (!field || isOn(input.isfilter) || !['text', 'choice'].includes(fieldOf(field).holds ?? '')) return false
  const known = new Set(choicesIn(field)?.map(({ value }) => textOf(value)))
  return (choicesIn(input) ?? []).some(
    ({ label, value }) => textOf(value) && textOf(label) !== textOf(value) && !known.has(textOf(value)),
  )
}
