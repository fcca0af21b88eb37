import type { WashField } from '@common/etl/process'
import { formulaDialog, type FormulaDialog } from '@/components/host/formula'
import type { HostFeature } from '@/components/host/host'
import type { Wash } from './wash/members'

/** Writes the scripts by which a wash rule changes values. */
export interface FieldFormula extends FormulaDialog {
  /** Opens the dialog for the entry's `defscript`, which changes by "确 定" alone. */
  setFormula(entry: Pick<WashField, 'defscript'>): void
}

export const fieldFormula: HostFeature<FieldFormula, Wash> = (page) => ({
  ...formulaDialog(page),
  setFormula(entry) {
    const fields = page.washfields.map(({ fieldname, fieldtitle }) => ({
      field: fieldname,
      title: fieldtitle || fieldname,
    }))
    page.openFormulaSet(
      {
        para: [],
        fields: fields.length ? [{ modulecode: 'fields', modulename: '字段', fields }] : [],
        scriptdata: entry.defscript ?? '',
        readOnly: false,
      },
      (script) => (entry.defscript = String(script ?? '')),
    )
  },
})
