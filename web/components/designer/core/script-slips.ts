import type { AnyNode, MemberExpression } from 'acorn'
import { lastName, nodesIn, parseScript, partsOf } from '@common/script-nodes'
import { isOn, type ControlDescriptor, type FormDesign } from '@common/design'
import { fieldOf } from '@common/fields/field'
import { textOf } from '@/lib/format/text'
import { scriptFault } from '@/lib/scripts/compile'
import { isBroken } from '@/lib/scripts/events'
import { choicesIn } from './choice-gaps'
import type { DataSource } from './data-source'
import { isVisibility, type DesignScript } from './design-scripts'
import { isFilledBy } from './lost-sources'
import { controlsIn } from './tree'
import { headFields, rowFields, textAbout } from './unstored-fields'

/** Scripts that run, and don't do what their designer meant. */
export function slipsIn(
  scripts: readonly DesignScript[],
  design: FormDesign,
  dataSources: readonly DataSource[],
): string[] {
  const read = scripts
    .filter((script) => !isBroken(script))
    .map((script) => ({ ...script, program: parseScript(script.body), isAnswer: isVisibility(script) }))
    .map((script) => ({ ...script, nodes: nodesOf(script.program) }))
  const owners = (found: readonly DesignScript[]) => found.map(({ owner }) => owner)
  const inputs = [...controlsIn(design.list)].flatMap((control) => [control, ...(control.cols ?? [])])
  const compared = read.flatMap(({ nodes }) => nodes.flatMap((node) => strangeChoice(node, inputs) ?? []))
  const written = new Set(read.flatMap(({ program }) => nodesIn(program).flatMap(namesMadeBy)))
  return [
    textAbout(
      '{0} 的关联表达式或事件脚本用“=”作判断，会改写单据的数据，比较请写“==”',
      owners(read.filter(({ nodes, isAnswer }) => nodes.some((node) => writesToAsk(node, isAnswer)))),
    ),
    textAbout(
      '{0} 的关联表达式没有 return，始终不会显示',
      owners(read.filter(({ nodes, isAnswer }) => isAnswer && !nodes.some(isReturn))),
    ),
    textAbout(
      '{0} 的事件脚本打开窗体时没有写 id 或 name，点击后不能打开',
      owners(read.filter(({ program }) => nodesIn(program).some(opensNothing))),
    ),
    textAbout('关联表达式或事件脚本要比较选择项目的值，{0} 是名称，比较永远不成立', [
      ...new Set(compared.filter(isName).map(({ text }) => text)),
    ]),
    textAbout('关联表达式或事件脚本所比较的 {0} 不在选择项目中，选择后比较不会成立', [
      ...new Set(compared.filter((each) => !isName(each) && isOffered(each, design)).map(({ text }) => text)),
    ]),
    textAbout(
      '关联表达式或事件脚本中的 {0} 没有定义，无法执行：字段前请写“this.form.data.”，选择项目的值请加引号',
      [...new Set(read.flatMap((script) => undefinedNames(script, written, inputs)))],
    ),
    textAbout(
      '交叉表 {0} 的值变更事件收到的 field 是“列值$字段名”，请用 field.split("$").pop() 比较',
      inputs.filter(waitsInVain),
    ),
    textAbout('关联表达式、事件脚本或监听中的字段 {0} 不存在，始终为空', [
      ...strangeFields(design, dataSources),
      ...strangeColumns(design, dataSources),
    ]),
  ]
}

/** All that runs with the script itself, and not later in functions of its own. */
const nodesOf = (program: AnyNode) => nodesIn(program, ({ type }) => !type.includes('Function'))

const isReturn = (node: AnyNode) => node.type === 'ReturnStatement' && Boolean(node.argument)

/** Whether a script that can be read says what comes of it. */
export const hasResult = (body: string): boolean => nodesOf(parseScript(body)).some(isReturn)

/** `showDialog({ name: 'order' })`: windows go by their ids. Other settings and variables may bring one. */
function opensNothing(node: AnyNode): boolean {
  if (node.type !== 'CallExpression' || !/^(?:showDialog|openDrawer)$/.test(lastName(node.callee) ?? ''))
    return false
  const [options] = node.arguments
  if (options?.type !== 'ObjectExpression') return false
  const names = options.properties.map((each) => (each.type === 'Property' ? lastName(each.key) : '*'))
  return !names.includes('*') && !['id', 'name'].every((name) => names.includes(name))
}

interface ComparedChoice {
  text: string
  asked: MemberExpression
  /** The inputs and columns of the field that it is compared with. */
  own: readonly ControlDescriptor[]
}

/** `data.kind == "Repair"`, where no choice is stored as that. */
function strangeChoice(node: AnyNode, inputs: readonly ControlDescriptor[]): ComparedChoice | undefined {
  if (node.type !== 'BinaryExpression' || !/^[!=]==?$/.test(node.operator)) return undefined
  const sides = [node.left, node.right]
  const asked = sides.find((side) => side.type === 'MemberExpression')
  const given = sides.find((side) => side.type === 'Literal')
  if (!asked || !given) return undefined
  const own = inputs.filter(({ field }) => field && field === lastName(asked))
  const text = String(given.value ?? '')
  const isStored = choicesOf(own).some(({ value }) => textOf(value) === text)
  return text && !isStored ? { text, asked, own } : undefined
}

const choicesOf = (inputs: readonly ControlDescriptor[]) => inputs.flatMap((input) => choicesIn(input) ?? [])

const isName = ({ text, own }: ComparedChoice) => choicesOf(own).some(({ label }) => label === text)

/** Whether people could only choose it. A script may write other values, and other objects have fields of the same name. */
function isOffered({ asked, own }: ComparedChoice, design: FormDesign): boolean {
  const isClosed = (input: ControlDescriptor) =>
    choicesIn(input)?.length && !isOn(fieldOf(input).settings.bcreate) && !fieldOf(input).isSeveral
  return (
    ['data', 'row'].includes(lastName(asked.object) ?? '') &&
    own.length > 0 &&
    own.every(isClosed) &&
    !['options', lastName(asked) ?? ''].some((name) => isFilledBy(design, name))
  )
}

/** What a script declares there, or writes without that. */
function namesMadeBy(node: AnyNode): string[] {
  const made =
    node.type === 'VariableDeclarator' || node.type === 'ClassDeclaration'
      ? [node.id]
      : 'params' in node
        ? [...node.params, 'id' in node ? node.id : null]
        : node.type === 'CatchClause'
          ? [node.param]
          : node.type === 'AssignmentExpression'
            ? [node.left]
            : []
  return made.flatMap((part) => (part && part.type !== 'MemberExpression' ? [...identifiersIn(part)] : []))
}

/** The names that stand for values, and not for members of something. What functions know may be given where they run. */
export function* identifiersIn(node: AnyNode): Generator<string> {
  if (node.type === 'Identifier') yield node.name
  // `typeof wx` is how scripts ask whether there is one.
  const asksWhether = node.type === 'UnaryExpression' && node.operator === 'typeof'
  if (asksWhether || node.type.includes('Function')) return
  const isKey = (part: AnyNode) =>
    (node.type === 'MemberExpression' && !node.computed && part === node.property) ||
    (node.type === 'Property' && !node.computed && part === node.key && part !== node.value)
  for (const part of partsOf(node)) if (!isKey(part)) yield* identifiersIn(part)
}

/** `form.data.kind` without "this", `kind == 1`, or a choice without quotes. What else is not defined, others may define. */
function undefinedNames(
  { body, event }: DesignScript,
  written: ReadonlySet<string>,
  inputs: readonly ControlDescriptor[],
): string[] {
  const values = choicesOf(inputs).map(({ value }) => textOf(value))
  const meant = new Set(['form', 'data', ...inputs.map(({ field }) => field), ...values])
  return [...identifiersIn(parseScript(body))].filter(
    (name) => meant.has(name) && !written.has(name) && !event.params?.includes(name) && !(name in window),
  )
}

/** The script of a pivoted grid asks for "qty" where it hears "January$qty". */
function waitsInVain({ type, bpivot, pivotcol1, valuechanged }: ControlDescriptor): boolean {
  const script = textOf(valuechanged)
  if (type !== 'table' || !isOn(bpivot) || scriptFault(script) !== undefined) return false
  const measures = textOf(pivotcol1).split(',')
  const isField = (node: AnyNode) => node.type === 'Identifier' && node.name === 'field'
  const isMeasure = (node: AnyNode) => node.type === 'Literal' && measures.includes(String(node.value))
  return nodesOf(parseScript(script)).some(
    (node) =>
      /^(Binary|Call)Expression$|^Switch/.test(node.type) &&
      partsOf(node).some(isField) &&
      nodesOf(node).some(isMeasure),
  )
}

/** `if (row.kind = '1')`, or `return data.kind = '1'` where the answer decides something. */
function writesToAsk(node: AnyNode, isAnswer: boolean): boolean {
  if (node.type === 'IfStatement' || node.type === 'ConditionalExpression') return isWritten(node.test)
  return isAnswer && node.type === 'ReturnStatement' && isWritten(node.argument)
}

function isWritten(asked: AnyNode | null | undefined): boolean {
  switch (asked?.type) {
    case 'LogicalExpression':
      return isWritten(asked.left) || isWritten(asked.right)
    case 'UnaryExpression':
      return isWritten(asked.argument)
    case 'AssignmentExpression':
      return (
        asked.operator === '=' && asked.left.type === 'MemberExpression' && asked.right.type === 'Literal'
      )
  }
  return false
}

/** The fields of the record that scripts and watches ask for, and that neither its model nor anything in the design brings. */
function strangeFields(design: FormDesign, dataSources: readonly DataSource[]): string[] {
  const fields = headFields(dataSources)
  if (!fields) return []
  const sources = new Set(
    dataSources.flatMap(({ sourcecode, dscode }) => [sourcecode, dscode]).map((code) => code.toLowerCase()),
  )
  const text = textIn(design)
  const named = (pattern: RegExp) => Array.from(text.matchAll(pattern), ([, name = '']) => name)
  const asked = named(/\bform\.data\.([\p{L}_$][\p{L}\p{N}_$]*)/gu)
  const watched = named(/"field":"(?:this\.)?(?:form\.)?data\.([\p{L}_$][\p{L}\p{N}_$]*)/gu)
  const isStrange = (name: string) =>
    !fields.has(name) &&
    !sources.has(name.toLowerCase().replace(/_summary$/, '')) &&
    !name.startsWith('zolva_') &&
    !mayBeBrought(name, 'data', design)
  return [...new Set([...asked, ...watched])].filter(isStrange)
}

/** The same of the lines of a record, which the scripts of their grid know as `row`. */
function strangeColumns(design: FormDesign, dataSources: readonly DataSource[]): string[] {
  return [...controlsIn(design.list)].flatMap((grid) => {
    const fields = rowFields(grid, dataSources)
    if (grid.type !== 'table' || !fields) return []
    const asked = textIn(grid).matchAll(/\brow\.(\p{L}[\p{L}\p{N}_]*)(?![\p{L}\p{N}_$(])/gu)
    return Array.from(asked, ([, name = '']) => name).filter(
      (name) => !fields.has(name) && !name.includes('zolva') && !mayBeBrought(name, 'row', design),
    )
  })
}

/** A script fills it, or something names it otherwise than as a field of its owner. */
function mayBeBrought(name: string, owner: string, design: FormDesign): boolean {
  const written = name.replaceAll('$', String.raw`\$`)
  const pattern = String.raw`(?<!\b${owner}\.)(?<![\p{L}\p{N}_$])${written}(?![\p{L}\p{N}_$])`
  return isFilledBy(design, name) || new RegExp(pattern, 'u').test(textIn(design))
}

/** A script's line may begin with a name. */
const textIn = (settings: object): string => JSON.stringify(settings).replace(/\\[nrt]/g, ' ')
