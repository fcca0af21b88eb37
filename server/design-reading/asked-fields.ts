import type { AnyNode } from 'acorn'
import { lastName, partsOf } from '../../common/script-nodes'
import type { Script } from './script-writes'

/** The script without what it does only when a field has changed that it names: the rest may follow any change. */
export function withoutAsked({ program, text }: Script): string {
  const asked = new Set<AnyNode>()
  const left = [program]
  // What is found on the way is visited too.
  for (const node of left) {
    for (const part of askedParts(node)) if (part) asked.add(part)
    for (const part of partsOf(node)) if (!asked.has(part)) left.push(part)
  }
  let rest = ''
  let end = 0
  for (const part of [...asked].sort((one, other) => one.start - other.start)) {
    // It is a statement as well as a value.
    rest += `${text.slice(end, part.start)}{}`
    end = part.end
  }
  return rest + text.slice(end)
}

const isChanged = (node: AnyNode | undefined) =>
  node?.type === 'Identifier' && /^(field|colname)$/.test(node.name)
const isText = (node: AnyNode | null) => node?.type === 'Literal'

/** Whether a test comes out so only when a field has changed that it names. */
function isNamed(test: AnyNode, answer: boolean): boolean {
  switch (test.type) {
    case 'UnaryExpression':
      return test.operator === '!' && isNamed(test.argument, !answer)
    case 'LogicalExpression': {
      const { operator, left, right } = test
      // Both sides come out so, or perhaps only one.
      return (operator === '&&') === answer
        ? isNamed(left, answer) || isNamed(right, answer)
        : isNamed(left, answer) && isNamed(right, answer)
    }
    case 'BinaryExpression':
      return (
        (answer ? /^===?$/ : /^!==?$/).test(test.operator) &&
        ((isChanged(test.left) && isText(test.right)) || (isText(test.left) && isChanged(test.right)))
      )
    case 'CallExpression': {
      // ['price', 'quantity'].includes(field)
      const { callee, arguments: given } = test
      if (callee.type !== 'MemberExpression' || callee.object.type !== 'ArrayExpression') return false
      const isAmong = lastName(callee) === 'includes' && isChanged(given[0])
      return answer && isAmong && callee.object.elements.every(isText)
    }
    default:
      return false
  }
}

/** Whether nothing behind this statement runs after it. */
function leaves(statement: AnyNode | undefined): boolean {
  if (statement?.type === 'BlockStatement') return leaves(statement.body.at(-1))
  return /^(Return|Throw|Break|Continue)Statement$/.test(statement?.type ?? '')
}

/** The parts that run only when a field has changed that the script names. */
function askedParts(node: AnyNode): (AnyNode | null | undefined)[] {
  switch (node.type) {
    case 'IfStatement':
    case 'ConditionalExpression':
      return [
        isNamed(node.test, true) ? node.consequent : null,
        isNamed(node.test, false) ? node.alternate : null,
      ]
    case 'ExpressionStatement': {
      const { expression } = node
      if (expression.type !== 'LogicalExpression') return []
      return isNamed(expression.left, expression.operator === '&&') ? [expression.right] : []
    }
    case 'SwitchStatement': {
      if (!isChanged(node.discriminant)) return []
      const others = node.cases.findIndex(({ test }) => !isText(test ?? null))
      return node.cases.slice(0, others < 0 ? undefined : others).flatMap(({ consequent }) => consequent)
    }
    case 'Program':
    case 'BlockStatement': {
      const last = node.body.findIndex(
        (each) => each.type === 'IfStatement' && isNamed(each.test, false) && leaves(each.consequent),
      )
      return last < 0 ? [] : node.body.slice(last + 1)
    }
    default:
      return []
  }
}
