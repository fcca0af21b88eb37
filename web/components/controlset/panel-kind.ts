import { isBlank } from '@common/blank'
import type { DesignerName } from '@/components/designer/core/control-design'
import type { EventRow, PanelRow, Target } from '@/components/designer/panel/rows'
import { findDesign } from '@/components/formitem/design'
import { textOf } from '@/lib/format/text'
import { controlRows } from './control-rows'
import { formEvents } from './form/events'
import { formRows } from './form/rows'
import { watchRows } from './watch/rows'

/** What the property panel of one designer shows, beside the rows and events that the types have in their `design.ts`. */
export interface PanelKind {
  designer: DesignerName
  /** For the settings of the whole page; scripts that watch its data are a list of their own. */
  settings: { rows: readonly PanelRow[]; events: readonly EventRow[]; watches?: readonly PanelRow[] }
  /** Above the rows of a control's type. */
  common(type: string): readonly PanelRow[]
}

export const formPanel: PanelKind = {
  designer: 'form',
  settings: { rows: formRows, events: formEvents, watches: watchRows },
  common: () => controlRows,
}

/** The settings of the whole form stand where a control is selected otherwise. Older ones are stored without a type. */
export const isForm = ({ type }: Target) => isBlank(type) || type === 'form'

export function panelRows(selected: Target, kind: PanelKind): readonly PanelRow[] {
  if (isForm(selected)) return kind.settings.rows
  const type = textOf(selected.type)
  const own = findDesign(type, kind.designer)?.rows?.[kind.designer] ?? []
  // A type may have its own way of editing what all controls have.
  const common = kind.common(type).map((row) => own.find(({ path }) => path && path === row.path) ?? row)
  return [...common, ...own.filter((row) => !common.includes(row))]
}

export function eventsOf(selected: Target, { designer, settings }: PanelKind): readonly EventRow[] {
  if (isForm(selected)) return settings.events
  return findDesign(textOf(selected.type), designer)?.events?.[designer] ?? []
}
