import { computed, type ComputedRef } from 'vue'
import { isBlank } from '@common/blank'
import { isOn, type GridColumn } from '@common/design'
import { dataField, holdsData } from '@common/fields/column-kinds'
import { fieldOf } from '@common/fields/field'
import { shownAs, showsNumbers } from '@common/fields/value-kinds'
import { splitFilterKey } from '@common/filter-key'
import { writtenDates } from '@common/written'
import { textOf } from '@/lib/format/text'
import { getLang } from '@/lib/translation'
import { gridsOf, shows, sourceOf } from './bodies'
import { codeText, same, type CellText } from './code-text'
import { codeNames, editorNames, isFormatted } from './column-names'
import { areOfSource, choicesIn, fieldWords, formNames } from './column-words'
import type { Host, Row, RowSource } from './host'

/** Whole numbers as every list writes them. Amounts have a pattern or a sum. */
const isBareNumber = (column: GridColumn) =>
  showsNumbers(column) && isOn(column.ungrouped) && isBlank(column.viewformatter) && !isOn(column.autosum)

/** As every list writes dates. Months have a pattern of their own. */
const showsWholeDays = (column: GridColumn) =>
  shownAs(column) === 'date' && [writtenDates.date, ''].includes(textOf(column.viewformatter))

/** Tells columns how forms write the values in their fields today: cells, filters, searches and exports know it from then on. */
export function nameCodes(host: Host): void {
  for (const grid of host.gridControls) {
    const source = host.bodyitems[sourceOf(grid)]
    if (!source) continue
    const { single = [], times = {}, secret = [] } = source
    for (const column of grid.cols ?? []) {
      const { field = '' } = column
      if (single.includes(field)) column.isSingle = true
      if (secret.includes(field)) column.isSecret = true
      if (!holdsData(column)) continue
      const isScripted = textOf(grid.formatter).includes(field)
      const pattern = times[field]
      if (pattern && !isScripted && (!isFormatted(column) || showsWholeDays(column)))
        Object.assign(column, { viewtype: pattern.startsWith('H') ? 'time' : 'date', viewformatter: pattern })
      nameColumn(column, source, { dataSets: host.remotedata, isScripted })
    }
  }
}

/**
 * Names that a designer has given to codes stay. The others are those of forms, or else of the data source. Scripts that
 * format a field without names go on getting its codes.
 */
function nameColumn(
  column: GridColumn,
  source: RowSource,
  { dataSets, isScripted }: { dataSets: Row; isScripted: boolean },
): void {
  const { field = '', editable } = column
  const { choices } = fieldWords({}, source, field)
  const stored = codeNames(column)
  const own = areOfSource(stored, source, field) ? [] : stored
  const known = new Set([...own, ...editorNames(column, dataSets)].map(([code]) => textOf(code)))
  const others = choices.filter(({ code }) => !known.has(textOf(code)))
  const isNamed = known.size > 0
  // Numbers that forms offer by other names are codes.
  const isCode = !isNamed && isBareNumber(column) && choices.some(({ code, name }) => code !== name)
  const isText = isOn(editable) && !(isNamed && fieldOf(column).holds === 'choice')
  // Names that the data source had go where forms differ: one form's would stand for another's code.
  const isAsStored = !others.length && (isNamed || !stored.length)
  if (isAsStored || isText || (isFormatted(column) && !isCode) || (!isNamed && isScripted)) return
  column.enumarr = isNamed ? [...own.map(([code, name]) => ({ code, name })), ...others] : choices
  if (isCode) column.viewtype = 'text'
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
    if (source.secret?.includes(field)) return (value) => (isBlank(value) ? value : '••••••')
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
