import { isBlank } from '@common/blank'
import { on, valueAt } from './conditions'
import { number, onOff, type PanelRow } from './rows'

/** Without a period nothing would be refreshed. */
const firstSeconds = 60

/** What shows rows of a data set may ask for them again and again. The settings stand in the given record, or on top. */
export const refreshRows = (record = ''): readonly PanelRow[] => [
  {
    label: '自动刷新',
    path: `${record}autorefresh`,
    editor: onOff(),
    afterEdit(target, panel) {
      if (isBlank(valueAt(target, `${record}seconds`))) panel.edit(target, `${record}seconds`, firstSeconds)
    },
  },
  {
    label: '刷新频率(秒)',
    path: `${record}seconds`,
    editor: number(),
    placeholder: '不填写则不刷新',
    when: on(`${record}autorefresh`),
  },
]
