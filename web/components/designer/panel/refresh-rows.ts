import { on } from './conditions'
import { number, onOff, type PanelRow } from './rows'

/** What shows rows of a data set may ask for them again and again. The settings stand in the given record, or on top. */
export const refreshRows = (record = ''): readonly PanelRow[] => [
  { label: '自动刷新', path: `${record}autorefresh`, editor: onOff() },
  {
    label: '刷新频率(秒)',
    path: `${record}seconds`,
    editor: number(),
    placeholder: '不填写则不刷新',
    when: on(`${record}autorefresh`),
  },
]
