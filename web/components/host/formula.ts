import { formulaFault } from '@/components/shared/formula/fault'
import { toast } from '@/lib/messages'
import type { HostFeature, Row } from './host'

/** What the formula editor shows; it writes `value` while the user types. */
export interface FormulaInfo extends Row {
  value?: unknown
  /** The names that the formula may use. */
  para?: unknown
  fields?: unknown
  readOnly?: unknown
  /** An explanation beside the editor. */
  memo?: unknown
}

/** Lets the user of a form write a formula. */
export interface FormulaDialog {
  formulasetinfo: FormulaInfo
  formulasetshow: boolean
  openFormulaSet(info: FormulaInfo & { scriptdata?: unknown }, onSave?: (formula: unknown) => void): void
  saveFormulaset(): void
}

export const formulaDialog: HostFeature<FormulaDialog> = (host) => {
  let save: ((formula: unknown) => void) | undefined

  return {
    formulasetinfo: {},
    formulasetshow: false,

    openFormulaSet({ para, fields, scriptdata: value, readOnly, memo }, onSave) {
      Object.assign(host.formulasetinfo, { para, fields, value, readOnly }, memo ? { memo } : {})
      save = onSave ?? save
      host.formulasetshow = true
    },

    saveFormulaset() {
      // Whoever asked for the formula knows what runs it, so it is kept as it is.
      const fault = formulaFault(host.formulasetinfo)
      if (fault) toast.warning(fault)
      save?.(host.formulasetinfo.value)
      host.formulasetshow = false
    },
  }
}
