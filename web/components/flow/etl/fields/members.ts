import { toRaw } from 'vue'
import { settingFaults } from '@common/etl/field-checks'
import { newField, type SchemaColumn } from '@common/etl/field-lists'
import { maintablechange } from '@common/etl/joins'
import type { LinkFault } from '@common/etl/links'
import type { FieldRecord } from '@common/etl/process'
import { say } from '@common/sentence'
import { asMarkup } from '@/kit/escape'
import { toast } from '@/lib/messages'
import { getLang } from '@/lib/translation'
import type { HostFeature, Row } from '@/components/host/host'
import type { EtlPage } from '../page'
import { dialogOf } from './field-dialogs'
import { getSchema } from './refreshes'

/** The dialog in which a node gets its fields, joins or filters. */
export interface FieldDialogs {
  fieldsVisible: boolean
  /** The rows last ticked in any grid of fields. */
  selection: Row[]
  /** Columns of the table that the open node writes to. */
  targetcolumns: SchemaColumn[]
  /** Opens the dialog that belongs to the kind of the open node, if its inputs allow it. */
  openFieldDialog(): void
  /** "确 定": closes the dialog, unless something is missing. */
  saveFields(): void
  getSchema(): Promise<void>
  /** A button above the grid of the open dialog. */
  toolbarclick(button: string): Promise<void>
  selectionChange(rows: Row[]): void
  /** Whether a cell may be edited: a field that rows are grouped by has no sum. */
  cellclickevent(row: Row, column: { property?: string | undefined }): boolean
  cellvaluechanged1(row: Row, field: string, value: unknown): void
  /** The open join has got another main input. */
  maintablechange(): void
}

const originOf = ({ orifieldname, fieldname }: FieldRecord) => orifieldname || fieldname

/** Who refreshes a list reads which settings that costs; "取 消" brings them back. */
function tellRemoved(before: readonly FieldRecord[], now: readonly FieldRecord[]): void {
  const stay = new Set(now.map(originOf))
  const removed = before.map(originOf).filter((name) => !stay.has(name))
  if (removed.length) toast.note(say`已移除来源中没有的字段：${removed}`)
}

export const fieldDialogs: HostFeature<FieldDialogs, EtlPage> = (page) => {
  const tell = ({ text, tone }: LinkFault) => toast[tone](asMarkup(getLang(text)))

  return {
    fieldsVisible: false,
    selection: [],
    targetcolumns: [],
    openFieldDialog() {
      const dialog = dialogOf(page.nodeData)
      if (!dialog) return
      const { keys, list, open } = dialog
      const node = page.editNode(keys ?? [list])
      if (!node) return
      const fault = open?.(page, node)
      if (fault) return tell(fault)
      node.meta[list] ??= []
      page.selection = []
      page.fieldsVisible = true
    },
    saveFields() {
      if (!page.fieldsVisible) return
      const faults = settingFaults(page.draft.settings)
      if (faults.length) return faults.forEach(tell)
      page.keepDraft()
      page.fieldsVisible = false
    },
    getSchema: () => getSchema(page),
    async toolbarclick(button) {
      const node = page.editedNode()
      const dialog = node && dialogOf(node.meta)
      if (!page.fieldsVisible || !dialog) return
      const { list, refresh } = dialog
      const fields = (node.meta[list] ??= [])
      if (button === 'bt_refresh') {
        await refresh?.(page, node)
        // It may have been left meanwhile.
        if (page.fieldsVisible && page.draft.settings === node.meta)
          tellRemoved(fields, node.meta[list] ?? [])
      }
      if (button === 'bt_addrow') fields.push(newField(fields))
      if (button === 'bt_delrow') {
        const gone = new Set<unknown>(page.selection.map(toRaw))
        node.meta[list] = fields.filter((field) => !gone.has(toRaw(field)))
      }
    },
    selectionChange(rows) {
      page.selection = rows
    },
    cellclickevent: ({ bgroup }, { property }) => property !== 'sumtype' || bgroup !== '1',
    cellvaluechanged1(row, field, value) {
      if (field === 'bgroup' && value === '1') row.sumtype = ''
    },
    maintablechange() {
      const { settings } = page.draft
      settings.linklist = maintablechange(settings)
    },
  }
}
