import { buttonKinds, namedSizes } from '@/components/designer/panel/common-rows'
import { buttons, select, type Editor, type PanelRow } from '@/components/designer/panel/rows'
import { elementKinds, elementRows } from './element-rows'
import { slashedField } from './fields'

/** What only the parts of a form's columns can do: icons, questions before a click, forms behind link buttons. */
const formOnly = [
  ...['clickwarn', 'warnmsg', 'isbind', 'plain', 'effect'],
  ...['iconname', 'icontitle', 'iconfontsize', 'iconcss'],
  ...['islink', 'wintype', 'drawposition', 'drawsize', 'linktitle', 'linkformid', 'linkpara', 'newwin'],
  ...['fullscreen', 'linkwidth', 'linkheight'],
]

const editors: Record<string, Editor> = {
  type: select(elementKinds.filter(([type]) => type !== 'icon')),
  field: slashedField(),
  csstype: buttons(...buttonKinds, ['', '默认']),
  size: buttons(...namedSizes),
}

/** What can be set of a part of a custom column on portal pages and parts. */
export const portalElementRows = (isNew: boolean): readonly PanelRow[] =>
  elementRows(isNew)
    .filter(({ path = '' }) => !formOnly.includes(path))
    .map((row) => ({ ...row, editor: editors[row.path ?? ''] ?? row.editor }))
