import { isBlank } from '@common/blank'
import {
  childLists,
  isOff,
  isOn,
  recordsIn,
  rowControls,
  walkControls,
  type ControlDescriptor,
  type FormDesign,
  type GridColumn,
} from '@common/design'
import { holdsData } from '@common/fields/column-kinds'
import { fieldOf, type Field } from '@common/fields/field'
import { fieldPath } from '@common/following-fields'
import { rangeOf } from '@common/input-limits'
import type { DateKind } from '@common/read-date'
import type { DataModelTable } from '@common/wire/data-model'
import type { Renderers } from '@/components/formitem/renderers'
import { drawnSources } from '@/components/host/bodies'
import { textOf } from '@/lib/format/text'
import { getLang } from '@/lib/translation'
import { functionsOf } from './button-functions'
import type { ButtonStates } from './button-states'
import { choicesIn } from './choice-gaps'
import type { DesignerMembers } from './designer'
import { menuItems } from './item-names'
import { hiddenIn, mayBeFilled } from './lost-sources'
import { controlsIn, isGrid, isHidden, titleOf } from './tree'
import { textAbout } from './unstored-fields'

/** Titles by the paths of fields: "lines.price". */
type Fields = ReadonlyMap<string, string>

/** Something that people press, read or fill in. Another one with one of its signs stands for it. */
interface Offer {
  title: string
  signs: readonly string[]
  /** A sign of what it belongs to, and goes with. */
  owner?: string
}

export type StoredDesign = Pick<DesignerMembers, 'controls'> & Pick<ButtonStates, 'btnstatus'>

/** What people could do with the design as it was stored, and can't any more. Whoever reads it may have meant it. */
export function lostUses(
  former: StoredDesign,
  now: StoredDesign & Pick<DesignerMembers, 'datasource' | 'kind'>,
): string[] {
  const { controls, datasource = [], kind } = now
  const before = former.controls
  const tables = datasource.flatMap(({ modeltype, list }) => (modeltype === 'datamodel' ? list : []))
  const demanded = tables.length ? lostDemands(demandsIn(before), controls, tables) : []
  const signs = new Set([...offersIn(now, kind.renderers)].flatMap((offer) => offer.signs))
  const lost = [...offersIn(former, kind.renderers)].filter(
    (offer) => !offer.signs.some((sign) => signs.has(sign)) && (!offer.owner || signs.has(offer.owner)),
  )
  const inputsBefore = new Map(inputsIn(before.list))
  const changed = (isMeant: (now: Field, before: Field) => boolean) =>
    [...inputsIn(controls.list)].flatMap(([path, input]) => {
      const same = inputsBefore.get(path)
      return same && isMeant(fieldOf(input), fieldOf(same)) ? titleOf(input) : []
    })
  return [
    textAbout('{0} 原为必填，现已删除或隐藏，新单据会缺少这些内容', demanded),
    textAbout(
      '{0} 原由公式或参照自动填入，现在新单据会缺少它：请检查“计算公式”和“对应字段”，或恢复所删的列（Ctrl+Z）',
      tables.length ? lostFilled(filledIn(before), controls) : [],
    ),
    textAbout(
      '{0} 已删除、隐藏、锁定或改作他用，用户不能再使用或填写',
      lost.map(({ title }) => title).filter((title) => !demanded.includes(title)),
    ),
    textAbout(
      '{0} 现在接受的内容比原来少，请检查“输入长度”、“最大值”、“最小值”和“显示类型”',
      changed(isNarrower),
    ),
    textAbout(
      '{0} 现在可以选择多项，会一起保存：审批条件、业务规则和查询须能识别',
      changed((now, before) => now.isSeveral && !before.isSeveral),
    ),
  ].filter(Boolean)
}

function* offersIn({ controls: design, btnstatus }: StoredDesign, { find }: Renderers): Generator<Offer> {
  const hidden = hiddenIn(design)
  // Where forms begin. What else can be pressed there, the record decides.
  const atRest = btnstatus.find(({ targetfun }) => targetfun === 'save')
  const offPhones = new Set(
    walkControls([...controlsIn(design.list)].filter(({ mobilehidden }) => isOn(mobilehidden))),
  )
  for (const control of controlsIn(design.list)) {
    if (hidden.has(control)) continue
    const { type, key = '', datasource = '', cols = [] } = control
    if (type === 'button') {
      const [title, functions] = [titleOf(control), functionsOf(control).join()]
      if (functions === 'add' && atRest?.[control.name ?? ''] === '1') continue
      const owner = `does ${functions}`
      yield { title, signs: functions ? [owner] : [`key ${key}`, `says ${title}`] }
      // Phones do without much else on purpose.
      if (functions && !offPhones.has(control))
        yield { title: `${title}（${getLang('移动端')}）`, signs: [`${owner} on phones`], owner }
    }
    if (!isGrid(control)) {
      yield* entriesOf(control)
      for (const { text, rest } of menuItems(control))
        yield { title: text, signs: [text, rest].map((sign) => `leads to ${sign}`) }
      const sources = find(type).showsRows?.(control) ? drawnSources(control).filter(Boolean) : []
      if (sources.length) yield { title: titleOf(control), signs: [`draws ${sources.join()}`] }
      continue
    }
    // Without rows there is nothing to lose.
    if (!datasource) continue
    const title = titleOf(control)
    const owner = `lists ${datasource}`
    yield { title, signs: [owner] }
    if (isOn(control.addrow))
      yield { title: `${title}.${getLang('显示增删行按钮')}`, signs: [`adds to ${owner}`], owner }
    for (const column of cols) {
      if (isOff(column.visible)) continue
      // Lines are deleted and copied by it.
      if (column.coltype === 'selection')
        yield { title: `${title}.${getLang('选择列')}`, signs: [`selects in ${owner}`], owner }
      yield* entriesOf(column, owner)
    }
  }
}

/** An input or column that people fill in, with the choices that it has there. */
function* entriesOf(input: ControlDescriptor, owner = ''): Generator<Offer> {
  const { input: kind, isOpen, choicesFrom = '' } = fieldOf(input)
  if (!kind || !isOpen || !input.field) return
  const [title, sign] = [titleOf(input), `fills ${owner}.${input.field}`]
  const choosing = `${sign} from ${choicesFrom}`
  yield { title, signs: [sign, choosing], owner }
  for (const { label = '', value } of choicesIn(input) ?? [])
    yield {
      title: `${title}.${label}`,
      signs: [label, textOf(value)].map((name) => `${choosing} ${name}`),
      owner: choosing,
    }
}

/** The inputs that people can get to see, also on phones, and the columns of grids, each with the path of its field. */
function* inputsIn(list: readonly ControlDescriptor[]): Generator<[path: string, input: ControlDescriptor]> {
  const rows = rowControls(walkControls(list))
  function* walk(controls: readonly ControlDescriptor[]): Generator<[string, ControlDescriptor]> {
    for (const control of controls) {
      const { field, mobilehidden, datasource = '' } = control
      if (isHidden(control) || isOn(mobilehidden)) continue
      if (isGrid(control))
        for (const column of recordsIn<GridColumn>(control.cols).filter(holdsData))
          yield [fieldPath(datasource.toLowerCase(), column.field ?? ''), column]
      else {
        if (field && !isOn(control.isfilter)) yield [fieldPath(rows.get(control) ?? '', field), control]
        for (const children of childLists(control)) yield* walk(children)
      }
    }
  }
  yield* walk(list)
}

/** From the finest to those that leave most of a day open. */
const dateKinds: readonly DateKind[] = ['datetime', 'date', 'week', 'month', 'year']

/** One click on "+" beside an empty length leaves room for one character. */
function isNarrower(now: Field, before: Field): boolean {
  const [least, most] = rangeOf(now.limits)
  const [leastBefore, mostBefore] = rangeOf(before.limits)
  const isCoarser = dateKinds.indexOf(now.dateKind) > dateKinds.indexOf(before.dateKind)
  return least > leastBefore || most < mostBefore || isCoarser
}

const demandsIn = ({ list }: FormDesign): Fields =>
  new Map(
    [...inputsIn(list)]
      .filter(([, input]) => fieldOf(input).isRequired && fieldOf(input).isOpen)
      .map(([path, input]) => [path, titleOf(input)]),
  )

/** The fields that formulas of columns and references of other fields fill. Without them sums stay 0, and codes stand beside other names. */
function filledIn({ list }: FormDesign): Fields {
  const inputs = [...inputsIn(list)]
  const titles = new Map(inputs.map(([path, input]) => [path, titleOf(input)]))
  return new Map(
    inputs.flatMap(([path, input]) => {
      const { field = '', formula, targetfield } = input
      const computed = isBlank(formula) ? [] : [isBlank(targetfield) ? field : String(targetfield)]
      const referred = fieldOf(input).filledFields.filter((name) => name !== field)
      return [...computed, ...referred].filter(Boolean).map((name) => {
        const filled = path.slice(0, path.length - field.length) + name
        return [filled, titles.get(filled) ?? name] as const
      })
    }),
  )
}

/**
 * The titles of what was filled before and isn't now, though neither a reference nor a script may fill it. Without their grid
 * there are no lines.
 */
function lostIn(before: Fields, design: FormDesign, now: ReadonlySet<string>): string[] {
  const paths = Array.from(inputsIn(design.list), ([path]) => path)
  const isLost = (path: string) => {
    const [field = '', body = ''] = path.split('.').reverse()
    const isThere = paths.some((other) => other.startsWith(body && `${body}.`))
    return isThere && !now.has(path) && !mayBeFilled(design, field)
  }
  return [...before].flatMap(([path, title]) => (isLost(path) ? title : []))
}

/** What nothing in the design fills any more. */
const lostFilled = (before: Fields, design: FormDesign): string[] =>
  lostIn(before, design, new Set(filledIn(design).keys()))

/**
 * What people had to fill in before, and what new records lack from now on: its input is deleted, hidden or has another field.
 * Whoever no longer demands it in its place has meant that.
 */
function lostDemands(before: Fields, design: FormDesign, tables: readonly DataModelTable[]): string[] {
  const filled = new Set([
    ...tables.flatMap(({ given = [] }) => given),
    ...[...walkControls(design.list)].flatMap(({ field, options }) =>
      isBlank(options?.defaultValue) ? [] : field,
    ),
  ])
  const byOthers = [...before.keys()].filter((path) => filled.has(path.split('.').at(-1)))
  return lostIn(
    before,
    design,
    new Set([...byOthers, ...Array.from(inputsIn(design.list), ([path]) => path)]),
  )
}
