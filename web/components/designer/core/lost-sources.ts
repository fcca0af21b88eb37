import {
  isOff,
  isOn,
  rowControls,
  walkControls,
  type ControlDescriptor,
  type FormDesign,
} from '@common/design'
import { drawnFields } from '@common/fields/column-kinds'
import { fieldOf } from '@common/fields/field'
import type { Renderers } from '@/components/formitem/renderers'
import { drawnSources } from '@/components/host/bodies'
import { areRowsUsed } from '@/components/host/kept-changes'
import { textOf } from '@/lib/format/text'
import type { DesignerMembers } from './designer'
import { controlsIn, isGrid, isHidden, titleOf } from './tree'
import { storedFields, textAbout } from './unstored-fields'

/** How scripts name the rows that they add up and the queries that they load. */
const naming =
  /\b(?:columnSum\((?:[\w.]+\.data\.|\\?['"`])|loadUserDefData\(\\?['"`])([\p{L}_][\p{L}\p{N}_]*)/gu

/**
 * What shows nothing because the design lacks its data set, such as copies from another one; what its data set has no field
 * for; and the scripts that name a data set which the design lacks, such as templates. Scripts may bring rows without one,
 * and a part shows those of the form around it.
 */
export function lostSourcesText({
  kind,
  controls,
  gridControls,
  datasource,
  DataSource,
}: Pick<DesignerMembers, 'kind' | 'controls' | 'gridControls' | 'datasource' | 'DataSource'>): string[] {
  if (!datasource || kind.storage.kind === 'part') return []
  const codes = new Set(
    [
      ...datasource.map(({ modelcode }) => modelcode),
      ...DataSource.flatMap((node) => [node.sourcecode, node.dscode]),
    ].map((code) => code.toLowerCase()),
  )
  // Scripts that name a query only load it again, where they don't fill it.
  const isBrought = (name: string, control: ControlDescriptor) =>
    isFilledBy(controls, name) || (holdsRows(control) && areRowsUsed(controls, name, [control]))
  const isLost = (control: ControlDescriptor) =>
    shownSources(control, kind.renderers).some(
      (name) =>
        !codes.has(name.toLowerCase()) &&
        ![name, name.toLowerCase()].some((written) => isBrought(written, control)),
    )
  /** The fields of the rows of one of these data sets, as far as they are known. */
  function rowsOf(sources: readonly string[]): ReadonlySet<unknown> | undefined {
    const isMeant = ({ sourcecode }: { sourcecode: string }) => sources.includes(sourcecode.toLowerCase())
    const query = datasource?.find((entry) => isMeant({ sourcecode: entry.modelcode, ...entry }))
    if (query?.columns) return new Set(query.columns)
    return storedFields(DataSource.filter((node) => node.type === 'datalist' && isMeant(node)))
  }
  function lackedOf(owner: ControlDescriptor, sources: readonly string[], fields: readonly unknown[]) {
    const known = rowsOf(sources)
    const lacked = fields
      .map(textOf)
      .filter((field) => field && known?.has(field) === false && !isFilledBy(controls, field))
    return [...new Set(lacked)].map((field) => `${titleOf(owner)}.${field}`)
  }
  const lackedChoices = (input: ControlDescriptor) => {
    const { labelname, valuename } = fieldOf(input).settings
    return lackedOf(input, [textOf(offered(input)).toLowerCase()], [labelname, valuename])
  }
  const lackedFields = (control: ControlDescriptor) => {
    const columns = isGrid(control) ? (control.cols ?? []).filter(({ visible }) => !isOff(visible)) : []
    const { showsRows, neededFields } = kind.renderers.find(control.type)
    const drawn = showsRows?.(control) ? neededFields?.(control) : []
    const fields = isGrid(control) ? columns.flatMap(drawnFields) : (drawn ?? [])
    return [
      ...lackedOf(control, drawnSources(control), fields),
      ...[control, ...columns].flatMap(lackedChoices),
    ]
  }
  const inRows = rowControls(walkControls(controls.list))
  const shown = [...controlsIn(controls.list)].filter((control) => !inRows.has(control))

  const known = new Set([
    ...codes,
    ...gridControls.flatMap((grid) => [grid.name, grid.datasource]).map((name) => textOf(name).toLowerCase()),
  ])
  const named = [...JSON.stringify(controls).matchAll(naming)].map(([, name = '']) => name)
  const strange = named.filter((name) => !known.has(name.toLowerCase()) && !isFilledBy(controls, name))
  return [
    textAbout('{0} 的数据集不在此设计中，不会有数据，请在“数据集管理”中添加', shown.filter(isLost)),
    textAbout('数据集没有要显示的字段：{0}', shown.flatMap(lackedFields)),
    textAbout('事件脚本中的数据 {0} 不在此设计中，请改为此设计的名称', strange),
  ].filter(Boolean)
}

/** It may edit the rows of a record, to which scripts add by functions of the host. */
const holdsRows = (control: ControlDescriptor) => isGrid(control) || isOn(control.databind)

/** The data sets whose rows a control draws, or offers itself or in its cells as choices. */
function shownSources(control: ControlDescriptor, { find }: Renderers): string[] {
  const { type, datasource, cols = [] } = control
  if (isGrid(control)) return [datasource, ...cols.map(offered)].flatMap((code) => textOf(code) || [])
  if (holdsRows(control) || find(type).showsRows?.(control)) return drawnSources(control).filter(Boolean)
  return [offered(control)].flatMap((code) => textOf(code) || [])
}

function offered(input: ControlDescriptor): unknown {
  const { choicesFrom, settings } = fieldOf(input)
  return choicesFrom === 'data set' ? settings.datasource : undefined
}

const escapedName = (name: string) => name.replace(/[.*+?^${}()|[\]\\]/g, String.raw`\$&`)

/** A script among these settings may bring the rows. What else it does with them, such as adding them up, brings none. */
export function isFilledBy(settings: object, name: string): boolean {
  const escaped = escapedName(name)
  return new RegExp(String.raw`${escaped}[\\'"\x60\]]*\s*(=(?!=)|\.(push|unshift|splice)\()`).test(
    JSON.stringify(settings),
  )
}

/**
 * Whether the reference of another field or a script may fill a field of that name, in whatever way the script names it for
 * that. Lines may have one that is called the same as one of the head.
 */
export function mayBeFilled(design: FormDesign, name = ''): boolean {
  const escaped = escapedName(name)
  const isRead = String.raw`(?<!columnSum\([^()]*)`
  const isCompared = String.raw`(?![^[\]]*\]\.includes\()`
  const quoted = String.raw`(?:['\x60]${escaped}['\x60]|\\"${escaped}\\")`
  const inScript = String.raw`${isRead}${quoted}${isCompared}|[{,\s]${escaped}\s*:`
  const isReferred = [...walkControls(design.list)].some(
    (input) => input.field !== name && fieldOf(input).filledFields.includes(name),
  )
  return isReferred || isFilledBy(design, name) || new RegExp(inScript).test(JSON.stringify(design))
}

/** What nobody gets to see, with what stands in it. */
export const hiddenIn = (design: FormDesign): ReadonlySet<ControlDescriptor> =>
  new Set(mayBeFilled(design, 'visible') ? [] : walkControls([...controlsIn(design.list)].filter(isHidden)))
