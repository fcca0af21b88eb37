/*
 * Rewrites a parsed Vue template in place so that the marks in it become uses of `v`. The walk
 * goes down through nested elements: a text with marks turns into an interpolation, an attribute
 * with marks into a `v-bind` directive, and expressions that are there already are edited as
 * strings. Other nodes stay as they are.
 */
import {
  createInterpolation,
  createSimpleExpression,
  NodeTypes,
  type AttributeNode,
  type DirectiveNode,
  type RootNode,
  type TemplateChildNode,
} from '@vue/compiler-dom'
import { valueMark } from './templates'

/** Makes every mark a use of the name `v`: in texts, in attributes and inside expressions. */
export function bindValueMarks({ children }: RootNode | { children: TemplateChildNode[] }): void {
  for (let place = 0; place < children.length; place++) {
    const node = children[place]
    if (node?.type === NodeTypes.TEXT && node.content.includes(valueMark)) {
      const { loc } = node
      // With M for the mark, the text `aMb` becomes `"a"+v+"b"`. JSON escapes quotes and line
      // breaks in the parts.
      const expression = createSimpleExpression(joined(node.content), false, loc)
      children[place] = createInterpolation(expression, loc)
    } else if (node?.type === NodeTypes.INTERPOLATION) bindExpression(node.content)
    else if (node?.type === NodeTypes.ELEMENT) {
      node.props = node.props.map(bindProp)
      bindValueMarks(node)
    }
  }
}

function bindProp(prop: AttributeNode | DirectiveNode): AttributeNode | DirectiveNode {
  if (prop.type === NodeTypes.DIRECTIVE) {
    if (prop.exp) bindExpression(prop.exp)
    return prop
  }
  if (!prop.value?.content.includes(valueMark)) return prop
  const { name, value, loc } = prop
  return {
    type: NodeTypes.DIRECTIVE,
    name: 'bind',
    arg: createSimpleExpression(name, true, loc),
    exp: createSimpleExpression(joined(value.content), false, loc),
    modifiers: [],
    loc,
  }
}

const strings = /'(?:[^'\\]|\\.)*'|"(?:[^"\\]|\\.)*"|`(?:[^`\\]|\\.)*`/g

function bindExpression(expression: object): void {
  if (!('content' in expression) || typeof expression.content !== 'string') return
  // Quoted texts come first, since a bare `v` within quotes would be a letter: `'aM'` becomes
  // `('a'+v+'')`. The brackets keep a following `.length` or `*` on the whole text.
  expression.content = expression.content
    .replace(strings, (text) =>
      text.includes(valueMark) ? `(${text.replaceAll(valueMark, `${text[0]}+v+${text[0]}`)})` : text,
    )
    .replaceAll(valueMark, 'v')
}

/** A text with marks as an expression. */
const joined = (text: string) =>
  text
    .split(valueMark)
    .map((part) => JSON.stringify(part))
    .join('+v+')
