import { computed, shallowReactive } from 'vue'
import { isOn, rowControls, walkStored } from '@common/design'
import { exeCommandCopyText } from '@/lib/format/clipboard'
import { textOf } from '@/lib/format/text'
import { toast } from '@/lib/messages'
import type { DataSource, DataSourceField } from '../core/data-source'
import type { Designer } from '../core/designer'
import type { CodeDialog, EntryDialog, Panel } from './panel'
import type { Target } from './rows'
import { valueAt } from './conditions'
import { writeAt } from './write'

/** The dialogs that are open, the newest last. */
export type OpenDialog = { id: number } & (
  | { kind: 'entry'; dialog: EntryDialog; panel: Panel; opener: Panel }
  | { kind: 'code'; dialog: CodeDialog }
  | { kind: 'referform'; target: Target; panel: Panel }
)

export interface OpenPanel {
  panel: Panel
  dialogs: OpenDialog[]
}

/** Lines have their fields as columns of a grid, which keep the settings of their editor one level deeper. */
const asInput = (column: DataSourceField): DataSourceField => ({
  ...column,
  title: column.title ?? column.label ?? '',
  options: (column.options as Target | undefined)?.options,
})

/**
 * `selected` gives what the panel is about, which may change at any time. Designers that are no host, such as that of the
 * main frame, only say what marks their record as changed.
 */
export function createPanel(
  selected: () => Target | null | undefined,
  form: Partial<Designer> = {},
): OpenPanel {
  const dialogs = shallowReactive<OpenDialog[]>([])
  let opened = 0

  const datasource = () => form.DataSource ?? []
  const bindableFields = computed(() => {
    if (isOn(selected()?.isfilter)) {
      return datasource().find(({ sourcecode }) => sourcecode === 'filter')?.cols ?? []
    }
    const lines = linesAround(selected())
    if (lines) return (datasource().find(lines)?.cols ?? []).map(asInput)
    const head = datasource().find(({ type }) => type === 'vohead')
    return (head?.cols ?? []).flatMap((field): readonly DataSourceField[] =>
      Number(field.HaveChildren) === 1 ? (field.Items ?? []) : [field],
    )
  })
  /** Finds the rows that a control edits one of, where it stands in a card of lines. */
  function linesAround(config: Target | null | undefined): ((entry: DataSource) => boolean) | undefined {
    if (!config || !form.controls) return undefined
    const name = rowControls(walkStored(form.controls.list)).get(config)
    if (name === undefined) return undefined
    return ({ type, sourcecode }) => type !== 'filter' && sourcecode.toLowerCase() === name
  }

  /** `mark` says that the design was changed. */
  function panelWith(mark: (isLate?: boolean) => void, config: () => Target): Panel {
    const panel: Panel = {
      get config() {
        return config()
      },
      form: form as Designer,
      get datasource() {
        return datasource()
      },
      get gridcontrols() {
        return form.gridControls ?? []
      },
      get bindableFields() {
        return bindableFields.value
      },
      edit(target, path, value) {
        // A word that was given up has changed nothing.
        if (value === valueAt(target, path)) return
        writeAt(target, path, value)
        mark()
      },
      touch: mark,
      fieldsOf(sourcecode) {
        const code = textOf(sourcecode)
        return (code && datasource().find((entry) => entry.sourcecode === code)?.cols) || []
      },
      openEntry(dialog) {
        // The selection may change while it is open.
        const { config } = panel
        dialogs.push({
          id: ++opened,
          kind: 'entry',
          dialog,
          opener: panel,
          // What edits a copy changes nothing before it is kept, and neither do the dialogs opened from there.
          panel: panelWith(dialog.isCopy ? () => undefined : mark, () => config),
        })
      },
      openCode(dialog) {
        dialogs.push({ id: ++opened, kind: 'code', dialog })
      },
      openReferFormList(target) {
        dialogs.push({ id: ++opened, kind: 'referform', target, panel })
      },
      copyField(field) {
        const name = field || textOf(panel.config.field)
        if (!name) return
        if (exeCommandCopyText(name)) toast.done('字段名复制成功')
        else toast.warning('复制失败，请手动复制字段名')
      },
    }
    return panel
  }

  const panel = panelWith(
    (isLate) => form.touch?.(isLate),
    () => selected() ?? {},
  )
  return { panel, dialogs }
}
