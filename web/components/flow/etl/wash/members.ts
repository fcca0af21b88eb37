import { taken } from '@common/etl/field-lists'
import { takeSource } from '@common/etl/source-changes'
import type { FieldRecord, WashItem, WashRule } from '@common/etl/process'
import { overwrittenFields, washfields, withFreeNames } from '@common/etl/wash'
import { numberFault } from '@common/etl/wash-types'
import type { HostFeature } from '@/components/host/host'
import { uuid } from '@/lib/format/keys'
import { copyObject } from '@/lib/format/text'
import { toast } from '@/lib/messages'
import type { EtlPage } from '../page'

/** The rules by which a node cleans its rows. */
export interface Wash {
  washVisible: boolean
  /** The fields that leave the node, as the dialog has its rules. */
  washfields: FieldRecord[]
  setWash(): void
  saveWash(): void
  removeRule(item: WashItem): void

  ruleVisible: boolean
  /** The rule in the form: a copy; empty until one is chosen. */
  washitemdata: Partial<WashRule>
  addRule(): void
  setwashItem(rule: WashRule): void
  addDelFields(): void
  /** The fields whose values are lost to the rule in the form. */
  overwritten(): string[]
  saveRuleset(): void
}

export const wash: HostFeature<Wash, EtlPage> = (page) => {
  /** Order numbers that were typed but not confirmed yet outlive a change of the rules. */
  function followRules(): void {
    const { settings } = page.draft
    const fields1 = [...page.washfields, ...(settings.fields1 ?? [])]
    page.washfields = washfields({ ...settings, fields1 })
  }

  /** Where the rule in the form stands among the node's, or will. */
  function placeOf({ id }: Partial<WashRule>): number {
    const { washitems = [] } = page.draft.settings
    return id ? washitems.findIndex(({ data }) => data.id === id) : washitems.length
  }

  return {
    washVisible: false,
    washfields: [],
    setWash() {
      const node = page.editNode(['washitems', 'fields', 'fields1'])
      if (!node) return
      takeSource(page.prodata, node)
      page.washfields = washfields(node.meta)
      page.washVisible = true
    },
    saveWash() {
      const { settings } = page.draft
      settings.fields = page.washfields.map(taken)
      settings.fields1 = page.washfields.map(taken)
      page.keepDraft()
      page.washVisible = false
    },
    removeRule(item) {
      const { settings } = page.draft
      settings.washitems = settings.washitems?.filter((each) => each !== item)
      followRules()
    },

    ruleVisible: false,
    washitemdata: {},
    addRule() {
      page.washitemdata = {}
      page.ruleVisible = true
    },
    setwashItem(rule) {
      page.washitemdata = copyObject(withFreeNames(rule, page.washfields))
      // What is listed is not waiting to be added.
      if (rule.cols?.length) page.washitemdata.fieldname = ''
      page.ruleVisible = true
    },
    addDelFields() {
      const { washitemdata: rule, draft } = page
      const { fieldname } = rule
      rule.cols ??= []
      rule.fieldname = ''
      if (!fieldname || rule.cols.some((field) => field.fieldname === fieldname)) return
      const known = draft.settings.fieldsori?.find((field) => field.fieldname === fieldname)
      rule.cols.push({ fieldname, fieldtitle: known?.fieldtitle ?? '' })
    },
    overwritten() {
      const { settings } = page.draft
      const item = { rulename: '', sortno: 0, data: page.washitemdata as WashRule }
      const before = settings.washitems?.slice(0, placeOf(item.data)) ?? []
      return overwrittenFields({ ...settings, washitems: [...before, item] }, item)
    },
    saveRuleset() {
      const fault = numberFault(page.washitemdata as WashRule)
      if (fault) return toast.warning(fault)
      // A field that was chosen is meant, also without "添加".
      if (page.washitemdata.cols) page.addDelFields()
      const rule = copyObject(page.washitemdata) as WashRule
      if (rule.name === 'cusvalue') rule.defscript = lastScript(rule)
      const items = (page.draft.settings.washitems ??= [])
      const place = placeOf(rule)
      const item = {
        rulename: rule.des ?? '',
        sortno: 10 * (items.length + 1),
        data: { ...rule, id: rule.id ?? uuid() },
      }
      if (place >= 0) items.splice(place, 1, item)
      followRules()
      page.ruleVisible = false
    },
  }
}

/** The rule as a whole has the script of one of its fields. */
const lastScript = ({ cols = [] }: WashRule): string =>
  cols.flatMap(({ defscript }) => defscript || []).at(-1) ?? ''
