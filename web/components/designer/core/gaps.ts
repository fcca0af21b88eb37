import { isNamedIn } from '@common/data-set-names'
import {
  isOn,
  type ControlDescriptor,
  type FormDesign,
  type GridColumn,
  type TableDescriptor,
} from '@common/design'
import { columnKind } from '@common/fields/column-kinds'
import { fieldOf } from '@common/fields/field'
import { formulaFields } from '@common/formula-fields'
import type { Renderers } from '@/components/formitem/renderers'
import { shows, sourceOf } from '@/components/host/bodies'
import { valueFormulaFault, withFields } from '@/components/zolvatable/core/value-formula'
import { textOf } from '@/lib/format/text'
import { scriptFault } from '@/lib/scripts/compile'
import { getLang } from '@/lib/translation'
import { withBrokenScripts } from './broken-scripts'
import { withLostReferences } from './control-references'
import type { DataSource } from './data-source'
import type { DesignerMembers } from './designer'
import { controlsIn, titleOf } from './tree'
import { storedFields, textAbout } from './unstored-fields'

/** What controls lack to work, as their designer reads it: much of it would only be told to whoever opens the page. */
export function gapsIn(
  { form, list }: FormDesign,
  dataSources: readonly DataSource[],
  { find, items }: Pick<Renderers, 'find' | 'items'>,
): Set<string> {
  const controls = [...controlsIn(list)]
  const unset = controls.map((control) => {
    const { unset, lacks } = find(control.type)
    const lack = unset?.(control) ?? lacks?.(control)?.text
    return lack && `${titleOf(control)}: ${getLang(lack)}`
  })
  const unbound = controls.filter((control) => items.isUnbound?.(control, find(control.type)))
  const broken = controls.flatMap((control) =>
    control.type === 'table' ? brokenFormulas(control, dataSources) : [],
  )
  const columns = controls.flatMap(({ type, cols = [] }) => (type === 'table' ? cols : []))
  const texts = [
    ...unset,
    textAbout('控件[{0}]未绑定数据源字段', unbound.map(titleOf)),
    textAbout('{0} 关联的列表或显示容器不存在', withLostReferences(list).map(titleOf)),
    textAbout('表格列 {0} 的公式无法计算，请检查括号、引号和字段名', broken),
    textAbout(
      '{0} 的关联表达式或事件脚本无法执行，请检查括号和引号',
      withBrokenScripts({ form, list }, find),
    ),
    textAbout(
      '{0} 的选择项目没有值，或与其他项目的值相同，选中后不能正确保存',
      [...controls, ...columns].filter(hasUnclearChoices).map(titleOf),
    ),
  ]
  return new Set(texts.flatMap((text) => text || []))
}

/** How scripts name the rows that they add up and the queries that they load. */
const naming =
  /\b(?:columnSum\((?:[\w.]+\.data\.|\\?['"`])|loadUserDefData\(\\?['"`])([\p{L}_][\p{L}\p{N}_]*)/gu

/**
 * The grids that have no rows because the design lacks their data set, such as copies from another form, and the scripts
 * that name one which it lacks, such as templates. Scripts may bring rows without one, and a part shows those of the form
 * around it.
 */
export function lostSourcesText({
  kind,
  controls,
  gridControls,
  datasource,
  DataSource,
}: Pick<DesignerMembers, 'kind' | 'controls' | 'gridControls' | 'datasource' | 'DataSource'>): string[] {
  if (!datasource || kind.storage.kind === 'part') return []
  const codes = [
    ...datasource.map(({ modelcode }) => modelcode),
    ...DataSource.flatMap((node) => [node.sourcecode, node.dscode]),
  ]
  const isLost = (grid: TableDescriptor) =>
    Boolean(grid.datasource) &&
    !codes.some((code) => shows(grid, code)) &&
    ![grid.datasource, sourceOf(grid)].some(
      (name) => isNamedIn(controls, name, [grid]) || isFilledBy(grid, name),
    )
  const known = new Set(
    [...codes, ...gridControls.flatMap((grid) => [grid.name, grid.datasource])].map((name) =>
      textOf(name).toLowerCase(),
    ),
  )
  const named = [...JSON.stringify(controls).matchAll(naming)].map(([, name = '']) => name)
  const strange = named.filter((name) => !known.has(name.toLowerCase()) && !isFilledBy(controls, name))
  return [
    textAbout(
      '表格 {0} 的数据集不在此设计中，不会有数据，请在“数据集管理”中添加',
      gridControls.filter(isLost).map(titleOf),
    ),
    textAbout('事件脚本中的数据 {0} 不在此设计中，请改为此设计的名称', strange),
  ].filter(Boolean)
}

/** Some can't be chosen, or become another one. An empty value asks a filter for everything. */
function hasUnclearChoices(input: ControlDescriptor): boolean {
  const { choicesFrom, settings } = fieldOf(input)
  const { options } = settings
  if (choicesFrom !== 'design' || !Array.isArray(options)) return false
  const values = options.map(({ value }) => textOf(value))
  return new Set(values).size < values.length || (values.includes('') && !isOn(input.isfilter))
}

/** A script among these settings may bring the rows. What else it does with them, such as adding them up, brings none. */
function isFilledBy(settings: object, name: string): boolean {
  const escaped = name.replace(/[.*+?^${}()|[\]\\]/g, String.raw`\$&`)
  return new RegExp(String.raw`${escaped}[\\'"\x60\]]*\s*(=(?!=)|\.(push|unshift|splice)\()`).test(
    JSON.stringify(settings),
  )
}

/** The columns of a grid whose cells would stay empty. */
function brokenFormulas(grid: ControlDescriptor, dataSources: readonly DataSource[]): string[] {
  const columns: readonly GridColumn[] = grid.cols ?? []
  const known = storedFields(
    dataSources.filter(({ type, sourcecode }) => type !== 'filter' && shows(grid, sourcecode)),
  )
  const isKnown = (name: string) =>
    !known || known.has(name) || /[$\s;]/.test(name) || columns.some(({ field }) => field === name)

  function isBroken(column: GridColumn): boolean {
    const { field, formula, displayFormula } = column
    if (columnKind(column).isComputed) {
      const script = withFields(textOf(displayFormula), columns)
      // A title that no column has any more.
      return script.includes('数据列.') || scriptFault(script) !== undefined
    }
    if (!field || !textOf(formula).trim()) return false
    return valueFormulaFault(textOf(formula)) !== undefined || ![...formulaFields(formula)].every(isKnown)
  }
  return columns.filter(isBroken).map(titleOf)
}
