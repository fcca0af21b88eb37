/*
 * Describes the panel for the settings of a portal design and the rows that its widgets have in
 * common. Most settings rows and scripts are picked by path from those of forms. Where a label, an
 * editor or a condition differs, it is replaced on a spread copy, so the form panel keeps its own.
 */
import { formEvents } from '@/components/controlset/form/events'
import { formRows } from '@/components/controlset/form/rows'
import type { PanelKind } from '@/components/controlset/panel-kind'
import { eventsAt, namedSizes, rowsAt, shownRow } from '@/components/designer/panel/common-rows'
import { not, on } from '@/components/designer/panel/conditions'
import { refreshRows } from '@/components/designer/panel/refresh-rows'
import { buttons, type EventRow, type PanelRow } from '@/components/designer/panel/rows'

const commonRows: readonly PanelRow[] = [{ label: 'css名称', path: 'usercssname' }, shownRow]

/**
 * Goes by prefix, so 'data-box', 'datatext' and 'chart-pie' match, while 'date' does not begin
 * with 'data' and gets no refresh rows.
 */
const refreshes = (type: string) => type.startsWith('data') || type.startsWith('chart') || type === 'table'

const pageRows: readonly PanelRow[] = [
  ...commonRows,
  ...rowsAt(formRows, 'title', 'labelPosition', 'labelPosition1', 'labelWidth'),
  ...rowsAt(formRows, 'uiSize', 'uiSize1').map((row) => ({ ...row, editor: buttons(...namedSizes) })),
  ...rowsAt(
    formRows,
    'bgcolor',
    'water.show',
    'water.fontsize',
    'water.width',
    'water.height',
    'water.text',
    'stopuse',
    'checklogin',
  ),
]

/** A part has one script, which it keeps under the same key as a page. */
const settingsEvents: readonly EventRow[] = [
  ...eventsAt(formEvents, 'aftervoucherinit').map((event) => ({
    ...event,
    label: '部件格式加载后事件',
    when: on('ispart'),
  })),
  ...eventsAt(formEvents, 'headChange', 'aftervoucherinit').map((event) => ({
    ...event,
    when: not(on('ispart')),
  })),
]

/** The property panel of portal pages and parts. */
export const portalPanel: PanelKind = {
  designer: 'portal',
  settings: { rows: pageRows, events: settingsEvents },
  // Refresh rows come after the common ones and before those of the widget itself.
  common: (type) => (refreshes(type) ? [...commonRows, ...refreshRows('options.')] : commonRows),
}
