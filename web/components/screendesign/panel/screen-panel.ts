/*
 * Describes the property panel of the screen designer, both for the screen itself and for the
 * widgets on it. The settings of the screen mix rows and events picked by path from the form
 * designer with rows for colours and the background picture. For a widget, its type decides which
 * shared rows it gets, and these are put together anew on each call.
 */
import { formEvents } from '@/components/controlset/form/events'
import { formRows } from '@/components/controlset/form/rows'
import type { PanelKind } from '@/components/controlset/panel-kind'
import {
  eventsAt,
  fixedName,
  mobileHidden,
  namedSizes,
  rowsAt,
} from '@/components/designer/panel/common-rows'
import { chooseScreenPicture } from '@/components/designer/panel/pictures'
import { refreshRows } from '@/components/designer/panel/refresh-rows'
import { buttons, colour, readOnly, type PanelRow } from '@/components/designer/panel/rows'

/** The settings of a whole screen. */
const settingsRows: readonly PanelRow[] = [
  ...rowsAt(formRows, 'title', 'labelPosition', 'labelWidth'),
  { label: '组件尺寸', path: 'uiSize', editor: buttons(...namedSizes) },
  ...rowsAt(formRows, 'cssname', 'checklogin'),
  { label: '文本框标题颜色', path: 'labelcolor', editor: colour() },
  { label: '文本框字体颜色', path: 'inputcolor', editor: colour() },
  { label: '背景色', path: 'bgcolor', editor: colour() },
  { label: '背景图片', path: 'bgimg', note: 'assets\\img\\ 目录下图片名称', beside: chooseScreenPicture },
]

/** Every widget has the name that its drop gave it. */
const nameRows: readonly PanelRow[] = [fixedName, { label: 'css名称', path: 'usercssname' }]
/**
 * The number can be read but not edited, and only the type portalpart gets this row.
 */
const partCode: PanelRow = { label: '组件编号', path: 'formid', editor: readOnly() }

/** Ornaments have these rows after their own. */
const refreshes = (type: string) =>
  /^(data-|chart|(map|marquee|capsule|scrolltable|scrollranking|ring|percent|water|digital|table|tableview)$)/.test(
    type,
  )

/** The property panel of big screens. */
export const screenPanel: PanelKind = {
  designer: 'screen',
  settings: {
    rows: settingsRows,
    events: eventsAt(formEvents, 'headChange', 'aftervoucherinit', 'afterlistload'),
  },
  // The order here is the order in the panel. A type like "chart-bar" gets the refresh rows
  // because the start is enough for charts, while "table" and its neighbours in the pattern have
  // to match as a whole.
  common: (type) => [
    ...nameRows,
    ...(type === 'portalpart' ? [partCode] : []),
    mobileHidden,
    ...(refreshes(type) ? refreshRows() : []),
  ],
}
