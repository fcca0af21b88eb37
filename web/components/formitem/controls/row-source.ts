import { isOn, type ControlDescriptor } from '@common/design'
import { fieldOf } from '@common/fields/field'
import { asText } from '@common/heard'
import { say } from '@common/sentence'
import { isBlank, textOf } from '../item/item'

const rowSettings = [
  ['datasourcefield', '未设定行数据源字段'],
  ['labelname', '未设定Label字段'],
  ['valuename', '未设定Value字段'],
] as const

/** What choices that come from a row still need. */
export function missingRowSource(config: ControlDescriptor): string | undefined {
  const { choicesFrom, settings } = fieldOf(config)
  if (choicesFrom !== 'record') return undefined
  return rowSettings.find(([setting]) => isBlank(settings[setting]))?.[1]
}

/** What a control on a portal page still needs to show the rows of a data set. */
export function missingRows({ type, name, options = {} }: ControlDescriptor) {
  if (!isOn(options.bremote)) return undefined
  const [fields, words] =
    type === 'step'
      ? [['titlefield', 'desfield'], '标题或描述字段']
      : [['labelname', 'valuename'], 'Label字段或Value字段']
  const gap = isBlank(options.datasource)
    ? '数据源'
    : fields.some((field) => isBlank(options[field])) && words
  return gap ? { text: asText(say`控件[${textOf(name)}]未设定${gap}`), tone: 'note' as const } : undefined
}
