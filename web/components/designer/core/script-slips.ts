import type { AnyNode } from 'acorn'
import { parseScript, partsOf } from '@common/script-nodes'
import type { FormDesign } from '@common/design'
import { isBroken } from '@/lib/scripts/events'
import type { DataSource } from './data-source'
import { isVisibility, type DesignScript } from './design-scripts'
import { isFilledBy } from './lost-sources'
import { storedFields, textAbout } from './unstored-fields'

/** Scripts that run, and don't do what their designer meant. */
export function slipsIn(
  scripts: readonly DesignScript[],
  design: FormDesign,
  dataSources: readonly DataSource[],
): string[] {
  const read = scripts
    .filter((script) => !isBroken(script))
    .map((script) => ({
      ...script,
      nodes: nodesOf(parseScript(script.body)),
      isAnswer: isVisibility(script),
    }))
  const owners = (found: readonly DesignScript[]) => found.map(({ owner }) => owner)
  return [
    textAbout(
      '{0} 的关联表达式或事件脚本用“=”作判断，会改写单据的数据，比较请写“==”',
      owners(read.filter(({ nodes, isAnswer }) => nodes.some((node) => writesToAsk(node, isAnswer)))),
    ),
    textAbout(
      '{0} 的关联表达式没有 return，始终不会显示',
      owners(read.filter(({ nodes, isAnswer }) => isAnswer && !nodes.some(isReturn))),
    ),
    textAbout('关联表达式、事件脚本或监听中的字段 {0} 不存在，始终为空', strangeFields(design, dataSources)),
  ]
}

/** All that runs with the script itself, and not later in functions of its own. */
function nodesOf(program: AnyNode): AnyNode[] {
  const nodes = [program]
  // What is found on the way is visited too.
  for (const node of nodes) nodes.push(...partsOf(node).filter(({ type }) => !type.includes('Function')))
  return nodes
}

const isReturn = (node: AnyNode) => node.type === 'ReturnStatement' && Boolean(node.argument)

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
  const fields = storedFields(dataSources.filter(({ type }) => type === 'vohead'))
  if (!fields) return []
  const sources = new Set(
    dataSources.flatMap(({ sourcecode, dscode }) => [sourcecode, dscode]).map((code) => code.toLowerCase()),
  )
  const text = JSON.stringify(design)
  const named = (pattern: RegExp) => Array.from(text.matchAll(pattern), ([, name = '']) => name)
  const asked = named(/\bform\.data\.([\p{L}_$][\p{L}\p{N}_$]*)/gu)
  const watched = named(/"field":"(?:this\.)?(?:form\.)?data\.([\p{L}_$][\p{L}\p{N}_$]*)/gu)
  const isStrange = (name: string) =>
    !fields.has(name) &&
    !sources.has(name.toLowerCase().replace(/_summary$/, '')) &&
    !name.startsWith('zolva_') &&
    !isFilledBy(design, name) &&
    // Whatever else names it may bring it.
    !new RegExp(
      String.raw`(?<!\bdata\.)(?<![\p{L}\p{N}_$])${name.replaceAll('$', String.raw`\$`)}(?![\p{L}\p{N}_$])`,
      'u',
    ).test(text)
  return [...new Set([...asked, ...watched])].filter(isStrange)
}
