import { isOn, type ControlDescriptor } from '@common/design'
import { inPixels } from '@/kit/design-values'
import { textOf } from '@/lib/format/text'

/** A column of the task list. */
export interface ListColumn {
  label: string
  /** The field of the task that its cells show. */
  value: string
  width: number
  align: string
  /** Parents open and close here. */
  expander: boolean
  /** The icon that stands in the cells instead, and the method of the widget that a click calls. */
  icon?: string
  method: 'itemClick' | 'addclick' | 'addchildrenclick'
  /** What scripts get as the column. */
  source: object
}

const operations = [
  { label: '同级任务', value: 'btn_add', icon: 'qelu-common-tianjia', method: 'addclick' },
  {
    label: '下级任务',
    value: 'btn_addchildren',
    icon: 'qelu-common-zuzhixiaxia',
    method: 'addchildrenclick',
  },
] as const

export function columnsOf({ options = {} }: ControlDescriptor): ListColumn[] {
  const items = (Array.isArray(options.items) ? options.items : []) as Record<string, unknown>[]
  const columns = items.map<ListColumn>((source) => ({
    label: textOf(source.label),
    value: textOf(source.value),
    width: inPixels(source.width) || 100,
    align: textOf(source.align),
    expander: isOn(source.expander),
    method: 'itemClick',
    source,
  }))
  const [first] = columns
  if (first && !columns.some(({ expander }) => expander)) first.expander = true
  if (!isOn(options.displayoperation)) return columns
  const common = { width: 80, align: 'center', expander: false }
  return [
    ...operations.map((column) => ({ ...common, ...column, source: { ...common, ...column } })),
    ...columns,
  ]
}

/** On a phone there is room for one column: the names come first, and the others are a swipe away. */
export function narrowColumns(columns: readonly ListColumn[], width: number): ListColumn[] {
  const name = columns.find(({ value }) => value === 'label') ?? columns.find(({ expander }) => expander)
  if (!name) return [...columns]
  return [{ ...name, width: Math.min(name.width, width) }, ...columns.filter((column) => column !== name)]
}
