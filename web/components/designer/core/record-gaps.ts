import { isBlank } from '@common/blank'
import {
  isOff,
  isOn,
  rowControls,
  walkControls,
  type ControlDescriptor,
  type FormDesign,
} from '@common/design'
import { holdsData } from '@common/fields/column-kinds'
import { fieldOf } from '@common/fields/field'
import type { InputKind } from '@common/fields/input-kinds'
import { rangeOf } from '@common/input-limits'
import type { DataModelTable } from '@common/wire/data-model'
import { shows } from '@/components/host/bodies'
import { getLang, listed } from '@/lib/translation'
import type { ButtonStates, StateRow } from './button-states'
import { functionsOf } from './button-functions'
import type { DesignerMembers } from './designer'
import { hiddenIn, isFilledBy, mayBeFilled } from './lost-sources'
import { controlsIn, titleOf } from './tree'
import { textAbout } from './unstored-fields'

/** What would keep people from saving their records, or has one entry of theirs replace another. */
export function recordGaps({
  controls,
  datasource,
  btnstatus,
  buttons,
}: Pick<DesignerMembers, 'controls' | 'datasource'> & Pick<ButtonStates, 'btnstatus' | 'buttons'>): string[] {
  if (!datasource) return []
  const hidden = hiddenIn(controls)
  const shown = buttons.length ? [...controlsIn(controls.list)].filter((control) => !hidden.has(control)) : []
  const entering = shown.filter(entersRecord)
  const tables = datasource.flatMap(({ modeltype, list }) => (modeltype === 'datamodel' ? list : []))
  const saving = buttons.filter(
    ({ btnfun, name }) => btnfun === 'save' && ![...hidden].some((control) => control.name === name),
  )
  if (!tables.length) {
    const text = '窗体没有数据模型，点击 {0} 只会提示错误：在列表中新增单据请使用代码模板“打开窗体并新增单据”'
    return [textAbout(text, entering)].filter(Boolean)
  }
  if (!saving.length) {
    const others = JSON.stringify(controls, (_key, part: ControlDescriptor) =>
      hidden.has(part) ? undefined : part,
    )
    const isSaved = /\bsave\w*\(/i.test(others)
    return entering.length && !isSaved ? [getLang('窗体没有显示“保存”按钮，单据无法保存')] : []
  }
  const closesSaving = (row: StateRow) =>
    ['add', 'edit'].includes(row.targetfun ?? '') && saving.every(({ name }) => row[name] === '1')
  return [
    textAbout(
      '按 {0} 后不能按“保存”，单据无法保存，请检查“按钮状态机”',
      btnstatus.filter(closesSaving).map(({ target, targettext }) => targettext || target),
    ),
    textAbout('单据必须有 {0}，此窗体却没有，单据无法保存', lostBodies(controls, tables)),
    textAbout('{0} 必填，却不能填写，也没有默认值，单据无法保存', closedFields(controls, tables)),
    textAbout('{0} 与所绑定字段的类型不符，填写后单据可能无法保存', misplacedInputs(controls.list, tables)),
    textAbout('{0} 的最小值大于最大值，填写的数字都会变成同一个', crossedLimits(controls.list)),
    ...[headInputs(controls.list), ...gridsIn(controls.list).map(({ cols = [] }) => cols)].flatMap(
      sharedFields,
    ),
  ].filter(Boolean)
}

/** A button by which people begin, change or keep a record. */
const entersRecord = (control: ControlDescriptor): boolean =>
  control.type === 'button' &&
  functionsOf(control).some((name) => ['add', 'edit', 'giveup', 'save'].includes(name))

/** The bodies without which no record is accepted, and which nothing in the design seems to bring. Parts may. */
function lostBodies(design: FormDesign, tables: readonly DataModelTable[]): string[] {
  const controls = [...walkControls(design.list)]
  const isLost = ({ required, modelcode = '' }: DataModelTable) =>
    required &&
    !controls.some((control) => control.type === 'portalpart' || shows(control, modelcode)) &&
    !isFilledBy(design, modelcode)
  return tables.filter(isLost).map(({ label, modelcode }) => label || modelcode || '')
}

/** The inputs and columns that have to be filled, and that nobody can fill and nothing else seems to. */
function closedFields(design: FormDesign, tables: readonly DataModelTable[]): ControlDescriptor[] {
  if (!tables.every((table) => table.given)) return []
  const given = new Set(tables.flatMap((table) => table.given ?? []))
  const grids = [...controlsIn(design.list)].filter(
    (grid) => grid.type === 'table' && tables.some(({ modelcode = '' }) => shows(grid, modelcode)),
  )
  const columns = grids.flatMap(({ cols = [] }) => cols.filter(holdsData))
  const isClosed = (input: ControlDescriptor) => {
    const { isRequired, isOpen } = fieldOf(input)
    if (!isRequired || !isBlank(input.options?.defaultValue) || isComputed(input)) return false
    // Rows have to be complete, whatever their grid shows. Controls that nobody sees demand nothing.
    return isColumn(input) ? !isOpen || isOff(input.visible) : !isOpen && !isOff(input.visible)
  }
  return [...headInputs(design.list), ...columns]
    .filter(({ field = '' }) => field && !given.has(field))
    .filter((input) => isClosed(input) && !mayBeFilled(design, input.field))
}

const writing = ['text', 'markup'] as const

/** What fields refuse, by the input that stands ready for them: a text box takes days and numbers only from the careful. */
const refused: Partial<Record<InputKind['holds'], readonly InputKind['holds'][]>> = {
  date: [...writing, 'number', 'stars', 'tick'],
  datetime: [...writing, 'number', 'stars', 'tick'],
  number: [...writing, 'date', 'datetime'],
  tick: [...writing, 'date', 'datetime'],
}

/** The inputs and columns in which people write what their field refuses. */
function misplacedInputs(
  list: readonly ControlDescriptor[],
  tables: readonly DataModelTable[],
): ControlDescriptor[] {
  const isMisplaced = (ready: readonly ControlDescriptor[]) => (input: ControlDescriptor) => {
    const stored = ready.find(({ field }) => field && field === input.field)
    const { holds = 'nothing', isOpen, pattern } = fieldOf(input)
    return isOpen && !pattern && stored && refused[fieldOf(stored).holds ?? 'nothing']?.includes(holds)
  }
  const head = tables
    .flatMap(({ bhead, fields }) => (String(bhead) === '1' ? fields : []))
    .flatMap((field): readonly ControlDescriptor[] => field.Items ?? [field])
  const columns = gridsIn(list).flatMap((grid) => {
    const body = tables.find(({ bhead, modelcode = '' }) => String(bhead) === '-1' && shows(grid, modelcode))
    return (grid.cols ?? []).filter(isMisplaced(body?.fields[0]?.cols ?? []))
  })
  return [...headInputs(list).filter(isMisplaced(head)), ...columns]
}

const isColumn = ({ type }: ControlDescriptor) => type === undefined

/** The formula of a column may fill another one. */
const isComputed = ({ field, formula, targetfield }: ControlDescriptor) =>
  !isBlank(formula) && (isBlank(targetfield) || targetfield === field)

const gridsIn = (list: readonly ControlDescriptor[]) =>
  [...controlsIn(list)].filter(({ type }) => type === 'table')

/** The inputs and columns that turn every number into the same one. */
const crossedLimits = (list: readonly ControlDescriptor[]) =>
  [...headInputs(list), ...gridsIn(list).flatMap(({ cols = [] }) => cols)].filter((input) => {
    const [least, most] = rangeOf(fieldOf(input).limits)
    return least > most
  })

/**
 * Names the inputs of a record, a row or a search that write the same field, where their titles differ: a second place for
 * one entry has its title, too.
 */
export function sharedFields(inputs: readonly ControlDescriptor[]): string[] {
  const titles = new Map<string, Set<string>>()
  for (const input of inputs) {
    const { field = '', visible, visibleformula, mobilehidden } = input
    const isAlwaysThere = !isOff(visible) && !visibleformula && !isOn(mobilehidden)
    if (!field || !isAlwaysThere || !fieldOf(input).isOpen) continue
    titles.set(field, (titles.get(field) ?? new Set()).add(titleOf(input)))
  }
  return [...titles.values()]
    .filter((names) => names.size > 1)
    .map((names) =>
      getLang('{0} 绑定同一字段，填写其中一个会覆盖其他').replace('{0}', () => listed([...names])),
    )
}

/** What people fill in of the record itself. */
function headInputs(list: readonly ControlDescriptor[]): ControlDescriptor[] {
  const inRows = rowControls(walkControls(list))
  return [...controlsIn(list)].filter(
    (control) => fieldOf(control).input && !isOn(control.isfilter) && !inRows.has(control),
  )
}
