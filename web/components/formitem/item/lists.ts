import { latest } from '@common/latest'
import { parseRecord } from '@common/record-text'
import { fieldOf } from '@common/fields/field'
import { codesIn, knownCodes, valuesIn } from '@common/values-in'
import { knownOf } from '@/lib/identity'
import { tellFailure } from '@/lib/tell-failure'
import { getLang } from '@/lib/translation'
import type { Row } from '@/components/host'
import { choicesIn } from '@/components/host/column-names'
import { dataSetNear, rowsIn } from '@/components/host/data-set-at'
import { reloadOf } from '@/components/host/load-again'
import { isPlaceholder } from '@/lib/data-facts'
import { isBlank, methodOf, optionsOf, textOf, type Choice, type FormItem, type ItemLists } from './item'
import { modelItem } from './model'

const isTrue = (flag: unknown) => ['1', 'true'].includes(textOf(flag).toLowerCase())

/** Rows, or the text of some. */
function readRows(value: unknown, field = ''): Row[] {
  try {
    return isBlank(value) ? [] : rowsIn(parseRecord(value))
  } catch (error) {
    console.error(`行数据源不合法，字段:${field}`, error)
    return []
  }
}

/** Scripts may also leave a text of rows as their data set. */
const dataSetRows = (item: FormItem, code: unknown): Row[] =>
  readRows(dataSetNear(item, code) ?? item.remotedata?.[textOf(code)])

/**
 * What its record holds and the control offers no longer, by the names that it has there or in the data model: it stays
 * within reach. Several values in a field that takes one alone by now are one choice.
 */
function formerChoices(item: FormItem, offered: readonly Choice[]): Choice[] {
  const { choices = [] } = modelItem(item) ?? {}
  if (!choices.length) return []
  const { target, parentrow, form, config } = item
  const { field = '' } = config
  const own = new Map(offered.map(({ value, label }) => [textOf(value), textOf(label)]))
  const names = new Map([...choices.map(({ code, name }) => [code, name] as const), ...own])
  const known = knownCodes(names.keys())
  const { isSeveral } = fieldOf(config)
  // Records hold them as a list or as a text.
  const held = [target[field], parentrow ? undefined : form.record.storedhead[field]]
    .map((value) => String(value ?? ''))
    .flatMap((text) => (isSeveral ? valuesIn(text, known) : text))
  return [...new Set(held)].flatMap((value) => {
    const codes = codesIn(value, known)
    const label = codes.map((code) => getLang(names.get(code) ?? code)).join(getLang('、'))
    return own.has(value) || !codes.some(known.has) ? [] : { value, label }
  })
}

const searchesOf = knownOf(() => latest())

export const lists: ItemLists & ThisType<FormItem> = {
  get itemdata() {
    const { browdata, datasourcefield, datasource } = optionsOf(this.config)
    if (browdata)
      return readRows((this.formdata ?? this.form.data)[textOf(datasourcefield)], this.config.field)
    return dataSetRows(this, datasource)
  },
  get groupItems() {
    const options = optionsOf(this.config)
    if (!options.browdata) return Array.isArray(options.options) ? (options.options as Choice[]) : []
    return this.parentrow ? choicesIn(this.itemdata, options) : []
  },
  get transferdata() {
    const { datasource = '', ckey, clabel, cdisabled } = this.config
    const [key, label, disabled] = [ckey, clabel, cdisabled].map((name) => textOf(name).trim())
    return dataSetRows(this, datasource).map((row) => ({
      key: row[key ?? ''],
      label: row[label ?? ''],
      disabled: isTrue(row[disabled ?? '']),
    }))
  },
  get choices() {
    const options = optionsOf(this.config)
    const offered = options.bremote
      ? choicesIn(options.remotesearch ? this.searchoptions : this.itemdata, options)
      : this.groupItems
    return [...offered, ...formerChoices(this, offered)]
  },

  get reload() {
    const code = textOf(optionsOf(this.config).datasource) || this.config.datasource
    return isPlaceholder(dataSetNear(this, code)) ? reloadOf([this.part, this.form], code) : undefined
  },

  /** An older question's answer is dropped. */
  async selectSearch(query) {
    const script = methodOf(this, `select_${this.config.key ?? ''}_search`)
    const run = searchesOf(this.given).start()
    this.isSearching = true
    try {
      const rows = readRows(await script?.(query))
      if (!run.isStale()) this.searchoptions = rows
    } catch (error) {
      if (run.isStale()) return
      tellFailure(error)
      // Enter would take the first row that another text has found.
      this.searchoptions = []
    } finally {
      if (!run.isStale()) this.isSearching = false
    }
  },
}
