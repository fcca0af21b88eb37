import { all, off, on, onlyWhen } from '@/components/designer/panel/conditions'
import { dataSet, heading, list, onOff, type PanelRow } from '@/components/designer/panel/rows'

/** Where the choices of an input come from. */

const columns: readonly PanelRow[] = [
  { label: 'Label字段:', path: 'options.labelname' },
  { label: 'Value字段:', path: 'options.valuename' },
]

/** The data set that choices come from, and its columns. */
export const formSource: readonly PanelRow[] = [
  { label: '数据源:', path: 'options.datasource', editor: dataSet(['ajax', 'userdef']) },
  ...columns,
]
export const pageSource: readonly PanelRow[] = [
  { label: '数据源:', path: 'options.datasource', editor: dataSet() },
  ...columns,
]

export const isRemote = on('options.bremote')
const isOfRow = on('options.browdata')

export const remote: PanelRow = { label: '远程数据源', path: 'options.bremote', editor: onOff() }

const ownChoices: PanelRow = {
  path: 'options.options',
  editor: list({
    head: {},
    inputs: [
      { path: 'value', placeholder: '值', heldAt: 'options.defaultValue' },
      { path: 'label', placeholder: '名称' },
    ],
    add: { text: '添加项目', entry: () => ({ label: '', value: '' }) },
  }),
  when: all(off('options.bremote'), off('options.browdata')),
}

/** The choices of an input of a form, below its switch `remote`. */
export const formChoices = (...ofRemote: PanelRow[]): readonly PanelRow[] => [
  {
    label: '行数据源 [数据绑定容器内部可用]',
    path: 'options.browdata',
    editor: onOff(),
    when: off('options.bremote'),
  },
  ...onlyWhen(isOfRow, [{ label: '数据源字段:', path: 'options.datasourcefield' }, ...columns]),
  { label: '选择项目', editor: heading() },
  ownChoices,
  ...onlyWhen(isRemote, formSource),
  ...ofRemote,
]

/** The same on portal pages and big screens, where rows have no choices of their own. */
export const pageChoices: readonly PanelRow[] = [
  { ...ownChoices, label: '选择项目' },
  ...onlyWhen(isRemote, pageSource),
]
