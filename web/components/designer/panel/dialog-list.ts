import { copyObject, textOf } from '@/lib/format/text'
import { valueAt } from './conditions'
import type { EntryDialog, Panel } from './panel'
import type { ListEditor, PanelRow, Target } from './rows'

interface DialogList extends Pick<EntryDialog, 'title' | 'width'> {
  /** Where the list stands in what holds it. */
  path: string
  /** The setting that the entries are shown by. */
  shown: string
  /** The button's text. */
  add: string
  fresh(holder: Target): Target
  rows(isNew: boolean, holder: Target): readonly PanelRow[]
  fault?(edited: Target, isNew: boolean, holder: Target, panel: Panel): string | undefined
  /** For what goes by the entry, before it changes. */
  changes?(entry: Target, edited: Target, panel: Panel): void
}

export const entriesAt = (holder: Target, path: string) => (valueAt(holder, path) || []) as Target[]

/** The entries of a list, each edited in a dialog, and new ones made there. */
export function dialogList(list: DialogList): Required<Pick<ListEditor, 'link' | 'add'>> {
  const { path, title, width, shown, add, fresh, rows, fault, changes } = list
  /** Without an entry it makes a new one. */
  function open(holder: Target, panel: Panel, entry?: Target): void {
    panel.openEntry({
      title,
      width,
      entry: copyObject(entry ?? fresh(holder)),
      isCopy: true,
      rows: rows(!entry, holder),
      fault: (edited) => fault?.(edited, !entry, holder, panel),
      keep(edited) {
        if (!entry) return panel.edit(holder, path, [...entriesAt(holder, path), copyObject(edited)])
        changes?.(entry, edited, panel)
        Object.assign(entry, edited)
      },
    })
  }
  return {
    link: {
      text: (entry) => textOf(entry[shown]),
      open: (entry, _index, panel) => open(panel.config, panel, entry),
    },
    add: { text: add, run: open },
  }
}
