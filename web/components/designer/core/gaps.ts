/*
 * Turns a form design into a set of finished sentences about settings that would leave its
 * controls idle, empty or misleading. `gapsIn` flattens the design into one list of controls,
 * derives the lists that several checks share, and passes filtered subsets to `textAbout`, beside
 * the sentences that imported checks return ready made. The small predicates below it judge one
 * control or column by its own settings. `brokenFormulas` needs the whole grid and the data
 * sources, since a formula can be judged only beside the fields it may name. The functions here
 * assign nothing to the design, so they can run again after each change.
 */
import { isBlank } from '@common/blank'
import {
  isOff,
  isOn,
  recordsIn,
  type ControlDescriptor,
  type FormDesign,
  type GridColumn,
} from '@common/design'
import { columnKind } from '@common/fields/column-kinds'
import { fieldOf } from '@common/fields/field'
import { formulaFields } from '@common/formula-fields'
import { dateOfField } from '@common/read-date'
import { readNumber } from '@common/read-number'
import { parseScript } from '@common/script-nodes'
import { missingRowSource } from '@/components/formitem/controls/row-source'
import type { Renderers } from '@/components/formitem/renderers'
import { shows } from '@/components/host/bodies'
import { macros } from '@/components/host/data-sets'
import { valueFormulaFault, withFields } from '@/components/zolvatable/core/value-formula'
import { textOf } from '@/lib/format/text'
import { scriptFault } from '@/lib/scripts/compile'
import { isBroken as isBrokenScript } from '@/lib/scripts/events'
import { getLang } from '@/lib/translation'
import { isMisleading } from './button-functions'
import { choiceGaps } from './choice-gaps'
import { withLostReferences } from './control-references'
import type { DataSource } from './data-source'
import { scriptsIn } from './design-scripts'
import { hasEqualNames, lostItems } from './item-names'
import { isFilledBy } from './lost-sources'
import { sharedFields } from './record-gaps'
import { hasResult, identifiersIn, slipsIn } from './script-slips'
import { controlsIn, isGrid, isGroupButton, titleOf } from './tree'
import { withUnkeptChanges } from './unkept-changes'
import { storedFields, textAbout, withLostPairs } from './unstored-fields'

/** What controls lack to work, as their designer reads it: much of it would only be told to whoever opens the page. */
export function gapsIn(
  { form, list }: FormDesign,
  dataSources: readonly DataSource[],
  { find, items }: Pick<Renderers, 'find' | 'items'>,
): Set<string> {
  const controls = [...controlsIn(list)]
  // The first answer that is not null or undefined wins, so a control gets one sentence at most
  // from here, and `missingRowSource` is asked last. Without a lack the entry stays falsy and
  // drops out at the end.
  const unset = controls.map((control) => {
    const { unset, lacks } = find(control.type)
    const lack = unset?.(control) ?? lacks?.(control)?.text ?? missingRowSource(control)
    return lack && `${titleOf(control)}: ${getLang(lack)}`
  })
  // Renderers without `isUnbound` give an empty list here, not a complaint about each control.
  const unbound = controls.filter((control) => items.isUnbound?.(control, find(control.type)))
  // Filters already listed as unbound are left out, or one missing field would be told twice.
  const filters = controls.filter((control) => isOn(control.isfilter) && !unbound.includes(control))
  const broken = controls.flatMap((control) => (isGrid(control) ? brokenFormulas(control, dataSources) : []))
  const scripts = scriptsIn({ form, list }, find)
  const columns = controls.filter(isGrid).flatMap(({ cols = [] }) => cols)
  // One answer for the whole design: if either name is filled by a source, the check with
  // `lostItems` is skipped for every control, because the items stored in the design are then not
  // the full list.
  const itemsComeLater = ['options', 'btns'].some((name) => isFilledBy({ form, list }, name))
  // The order here is the order in which the sentences come out, as a Set keeps the order of
  // insertion.
  const texts = [
    ...unset,
    textAbout('控件[{0}]未绑定数据源字段', unbound),
    textAbout('按钮组只显示按钮，用户看不到其中的 {0}，请移到别处', controls.flatMap(straysIn)),
    textAbout(
      '查询条件 {0} 没有“绑定字段名”，选择后不起作用',
      filters.filter(({ field }) => !field),
    ),
    ...sharedFields(filters),
    textAbout('查询条件 {0} 是只读的，不能填写', filters.filter(isClosedFilter)),
    textAbout('表格 {0} 没有勾选要显示的列', controls.filter(showsNoColumn)),
    textAbout('{0} 关联的列表或显示容器不存在', withLostReferences(list)),
    textAbout('表格列 {0} 的公式无法计算，请检查括号、引号和字段名', broken),
    textAbout('表格列 {0} 的公式没有 return，始终为空', columns.filter(hasIdleFormula)),
    textAbout(
      '{0} 的关联表达式或事件脚本无法执行，请检查括号和引号',
      scripts.filter(isBrokenScript).map(({ owner }) => owner),
    ),
    textAbout(
      '{0} 的“单据联查”的参数无法执行，点击后不能打开',
      columns.flatMap(linksOf).filter(hasBrokenLink),
    ),
    ...slipsIn(scripts, { form, list }, dataSources),
    textAbout('{0} 的参照对应字段不存在或不成对，选取后不会填入', withLostPairs(list, dataSources)),
    textAbout(
      '{0} 中的改动没有事件脚本保存，重新打开后会恢复原样',
      withUnkeptChanges({ form, list }, dataSources),
    ),
    textAbout('按钮 {0} 没有选择“功能类型”，也没有“点击事件”，点击后没有反应', controls.filter(isIdle)),
    textAbout(
      '按钮 {0} 的“点击事件”与“功能类型”不符，请改正其中一项，或清空“点击事件”',
      controls.filter(isMisleading),
    ),
    textAbout('菜单 {0} 没有“点击事件”，点击后没有反应', controls.filter(isIdleMenu)),
    textAbout('{0} 中有编号或名称相同的项，点击时无法区分', controls.filter(hasEqualNames)),
    textAbout(
      '点击事件所判断的 {0} 不是其中的项，点击后不会执行',
      itemsComeLater ? [] : controls.flatMap(lostItems),
    ),
    textAbout('{0} 的默认值中有不存在的系统变量，会原样保存', controls.filter(hasUnknownMacro)),
    textAbout('{0} 的默认值不是有效的日期，新单据须先更正才能保存', controls.filter(beginsWithNoDate)),
    textAbout('{0} 的默认值、最小值或最大值不是数字，不起作用', controls.filter(hasNoNumber)),
    textAbout('{0} 的切换间隔以毫秒计，现在太短，来不及看清', controls.filter(runsTooFast)),
    ...choiceGaps([...controls, ...columns], { form, list }),
  ]
  // `text || []` removes checks that found nothing. The Set then joins equal sentences: two
  // controls with the same title and the same lack are told once.
  return new Set(texts.flatMap((text) => text || []))
}

const straysIn = ({ type, cols = [] }: ControlDescriptor) =>
  type === 'btngroup' ? cols.filter((control) => !isGroupButton(control)) : []

/** Inputs from the toolbox of pages are read only. What it begins with may be all that it is for. */
const isClosedFilter = (input: ControlDescriptor): boolean =>
  Boolean(input.field) && !fieldOf(input).isOpen && isBlank(input.options?.defaultValue)

/** As the columns of a data set come. */
const showsNoColumn = (control: ControlDescriptor): boolean => {
  // The length is asked because `every` is true for an empty list, and a grid without columns is
  // not one whose columns are all hidden.
  const { cols = [], cardview } = control
  return isGrid(control) && !isOn(cardview) && cols.length > 0 && cols.every(({ visible }) => isOff(visible))
}

/** A misspelt one stands in every new record as it was typed. */
function hasUnknownMacro({ options }: ControlDescriptor): boolean {
  const text = textOf(options?.defaultValue)
  return /@@\w/.test(macros.reduce((rest, [macro]) => rest.replaceAll(macro, ''), text))
}

function beginsWithNoDate(input: ControlDescriptor): boolean {
  const text = textOf(input.options?.defaultValue).trim()
  const isDay = ['date', 'datetime'].includes(fieldOf(input).holds ?? '')
  // Values with `@@` are left to `hasUnknownMacro`, as they become a date only once they are
  // replaced. An empty default is no fault.
  return isDay && text !== '' && !text.includes('@@') && dateOfField(text) === undefined
}

function hasNoNumber(input: ControlDescriptor): boolean {
  const { defaultValue, min, max } = input.options ?? {}
  // Blank values and macros go first, so an unset limit is not taken for a bad number. With the
  // default 5, no `min` and `max` "abc", 5 and "abc" remain and the second is reported.
  const numbers = [defaultValue, min, max].filter((value) => !isBlank(value) && !textOf(value).includes('@@'))
  return fieldOf(input).holds === 'number' && numbers.some((value) => readNumber(value) === undefined)
}

/** As when somebody has meant seconds. */
const runsTooFast = ({ waittime, activetimegap, options }: ControlDescriptor): boolean =>
  [waittime, activetimegap, options?.interval].some((pause) => Number(pause) > 0 && Number(pause) < 100)

/** People click in vain. The functions of a record need no script. */
function isIdle({ type, btnfun, clickevent, filterpanel }: ControlDescriptor): boolean {
  // A missing `btnfun` counts as "custom": in both cases the button does only what its script or
  // `filterpanel` gives it.
  const isOwn = !btnfun || btnfun === 'custom'
  return type === 'button' && isOwn && !textOf(clickevent).trim() && !filterpanel
}

const menus = new Set<unknown>(['menu', 'cardmenu', 'imgmenu', 'zolvaboxmenu'])

/** Its entries say what they are called, and its script what they do. */
const isIdleMenu = ({ type, clickevent, iconclickevent }: ControlDescriptor): boolean =>
  menus.has(type) && ![clickevent, iconclickevent].some((script) => textOf(script).trim())

/** It is put together by clicks on fields and signs, and none of them writes "return". */
function hasIdleFormula(column: GridColumn): boolean {
  const script = textOf(column.displayFormula)
  // An empty formula is not reported, nor are formulas left on a column that is no longer
  // computed.
  if (!columnKind(column).isComputed || !script.trim()) return false
  // `hasResult` is asked only about a script that compiles; one that does not is for
  // `brokenFormulas` to tell.
  return scriptFault(script) === undefined && !hasResult(script)
}

/** What of a column may open a form. It keeps the settings of what it was before. */
function linksOf(column: GridColumn): ControlDescriptor[] {
  const { isLink, holds } = columnKind(column)
  if (isLink) return [column]
  // A column of parts gives the controls in `options.custom`, each with link settings of its own.
  // Other kinds give nothing, even if `islink` is still set on them.
  return holds === 'parts' ? recordsIn<ControlDescriptor>(column.options?.custom) : []
}

/** What a form is opened with is an expression. */
function hasBrokenLink({ islink, linkformid, linkpara }: ControlDescriptor): boolean {
  const parameters = textOf(linkpara).trim()
  // The parentheses admit a single expression: `{ id: row.id }` compiles, while `a; b` or an
  // unclosed brace does not. `row` and `item` are the names that the expression may use. Links
  // that are off, or without a form or parameters, pass.
  return (
    isOn(islink) &&
    Boolean(linkformid && parameters) &&
    scriptFault(`return (${parameters})`, { params: ['row', 'item'] }) !== undefined
  )
}

/** The columns of a grid whose cells would stay empty. */
function brokenFormulas(grid: ControlDescriptor, dataSources: readonly DataSource[]): GridColumn[] {
  const columns: readonly GridColumn[] = grid.cols ?? []
  // Only sources that this grid shows count, without those of type "filter". The result can be
  // undefined, and then `isKnown` accepts each name instead of reporting them all.
  const known = storedFields(
    dataSources.filter(({ type, sourcecode }) => type !== 'filter' && shows(grid, sourcecode)),
  )
  // Names with `$`, a space or `;` are accepted unchecked. A column's own field counts too, even
  // if no source stores it.
  const isKnown = (name: string) =>
    !known || known.has(name) || /[$\s;]/.test(name) || columns.some(({ field }) => field === name)

  // Computed columns are judged by the script in `displayFormula`, others by `formula` with its
  // fields in braces. Whichever of the two a column does not use is ignored.
  function isBroken(column: GridColumn): boolean {
    const { field, formula, displayFormula } = column
    if (columnKind(column).isComputed) {
      // The search for the prefix is needed beside `scriptFault`, since `数据列.x` is well-formed
      // JavaScript and would compile.
      const script = withFields(textOf(displayFormula), columns)
      // A title that no column has any more.
      return script.includes('数据列.') || scriptFault(script) !== undefined
    }
    const text = textOf(formula)
    // Without a field the column has nowhere to put a value, so its formula is not judged.
    if (!field || !text.trim()) return false
    // Three tests, the parse last, so it sees only formulas that `valueFormulaFault` has passed.
    // For `price * {count}` the braces become `(0)`, `price` is left as a bare identifier, and the
    // column is broken if some column has that field or label. Other bare names, such as `Math`,
    // pass unless a column is called so.
    return (
      valueFormulaFault(text) !== undefined ||
      ![...formulaFields(text)].every(isKnown) ||
      namesWithoutBraces(text).some((name) =>
        columns.some((other) => [other.field, other.label].includes(name)),
      )
    )
  }
  return columns.filter(isBroken)
}

/** `price * count`: a formula knows fields in braces alone. */
const namesWithoutBraces = (formula: string): string[] => [
  ...identifiersIn(parseScript(`return (${formula.replace(/\{[^{}]*\}/g, '(0)')}\n)`)),
]
