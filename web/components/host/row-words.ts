import { computed, type ComputedRef } from 'vue'
import { isBlank } from '@common/blank'
import { isOn, type GridColumn } from '@common/design'
import { dataField, holdsData } from '@common/fields/column-kinds'
import { fieldOf } from '@common/fields/field'
import { showsNumbers } from '@common/fields/value-kinds'
import { splitFilterKey } from '@common/filter-key'
import { textOf } from '@/lib/format/text'
import { getLang } from '@/lib/translation'
import { gridsOf, shows, sourceOf } from './bodies'
import { codeText, same, type CellText } from './code-text'
import { codeNames, editorNames, isFormatted } from './column-names'
import { areOfSource, choicesIn, fieldWords, formNames } from './column-words'
import type { BodyItem, Host, RowSource } from './host'

/** Whole numbers as every list writes them. Amounts have a pattern or a sum. */
const isBareNumber = (column: GridColumn) =>
  showsNumbers(column) && isOn(column.ungrouped) && isBlank(column.viewformatter) && !isOn(column.autosum)

/**
 * Gives columns what forms call the codes in them today, or else their data source, unless their designer has named these,
 * and times of day as forms write them. From then on cells, filters, searches and exports know them. Scripts that format such
 * a field go on getting its codes.
 */
export function nameCodes(host: Host): void {
  for (const grid of host.gridControls) {
    const source = host.bodyitems[sourceOf(grid)]
    if (!source) continue
    const { single = [], times = {} } = source
    for (const column of grid.cols ?? []) {
      const { field = '', editable } = column
      const isData = holdsData(column)
      if (source.type === 'datamodel' && isData) nameFormerCodes(column, source.items[field])
      if (single.includes(field)) column.isSingle = true
      const isWritten = isFormatted(column) || textOf(grid.formatter).includes(field)
      if (times[field] && isData && !isWritten)
        Object.assign(column, { viewtype: 'time', viewformatter: times[field] })
      const names = fieldWords({}, source, field).choices
      const isNamed =
        editorNames(column, host.remotedata).length > 0 || !areOfSource(codeNames(column), source, field)
      if (!names.length || !isData || isOn(editable) || isNamed) continue
      // Numbers that forms offer by other names are codes.
      const isCode = isBareNumber(column) && names.some(({ code, name }) => code !== name)
      if ((isFormatted(column) && !isCode) || textOf(grid.formatter).includes(field)) continue
      Object.assign(column, { enumarr: names, ...(isCode && { viewtype: 'text' }) })
    }
  }
}

/** Lines of a record keep choices that its form has given up: their cells write them as its data model does. */
function nameFormerCodes(column: GridColumn, { choices = [] }: Partial<BodyItem> = {}): void {
  const isText = isOn(column.editable) && fieldOf(column).holds !== 'choice'
  const own = codeNames(column)
  const known = new Set([...own, ...editorNames(column, undefined)].map(([code]) => textOf(code)))
  if (isText || isFormatted(column) || !known.size) return
  const former = choices.filter(({ code }) => !known.has(code))
  if (former.length) column.enumarr = [...own.map(([code, name]) => ({ code, name })), ...former]
}

/** The same for inputs that filter a list by one of its fields. */
export function nameFilters({ headInputs, bodyitems }: Host): void {
  const sources = Object.values(bodyitems)
  const codes = sources.map(({ dscode }) => dscode)
  for (const input of headInputs) {
    const { choicesFrom, settings } = fieldOf(input)
    if (!isOn(input.isfilter) || choicesFrom !== 'design') continue
    const { field = '', code } = splitFilterKey(input.field ?? '', codes) ?? {}
    const source = sources.find(({ dscode }) => dscode === code)
    const names = source && formNames(source, field)
    const own = (settings.options ?? []).map(({ value, label }) => [value, label] as const)
    if (names && areOfSource(own, source, field))
      settings.options = names.map(({ code, name }) => ({ value: code, label: name }))
  }
}

/** How people read a value in a field of some rows: a name stands there for a code. Scripts get the rows as they are. */
export type RowWords = (field: unknown, value: unknown) => unknown
export const asStored: RowWords = (_field, value) => value

/** For whatever draws the rows of a list or body without columns of its own: the first host that has it names them. */
export function rowWords(hosts: readonly (Host | null)[], code: unknown): RowWords {
  const control = { datasource: textOf(code) }
  for (const host of hosts) {
    const [, source] = Object.entries(host?.bodyitems ?? {}).find(([body]) => shows(control, body)) ?? []
    if (host && source) return wordsIn(host, control.datasource, source)
  }
  return asStored
}

function wordsIn(host: Host, code: string, source: RowSource): RowWords {
  const columns = gridsOf(host, code).flatMap(({ cols = [] }) => cols)
  /** Data sets may bring names after the rows. */
  const texts = new Map<string, ComputedRef<CellText>>()
  function textIn(field: string): CellText {
    const ofColumns = columns
      .filter((column) => dataField(column) === field)
      .map((column) => choicesIn(column, host.remotedata))
    const enumarr = ofColumns.find(({ length }) => length) ?? fieldWords({}, source, field).choices
    return enumarr.length
      ? codeText({ enumarr, isSingle: source.single?.includes(field) ?? false }, getLang)
      : same
  }
  return (field, value) => {
    const name = textOf(field)
    const text = texts.get(name) ?? computed(() => textIn(name))
    texts.set(name, text)
    return text.value(value)
  }
}
