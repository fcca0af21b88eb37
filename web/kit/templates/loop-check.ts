/*
 * Goes through a parsed template, element by element and inwards, before it is compiled. Vue runs
 * a `v-if` before the `v-for` of the same element, so the condition mustn't read the names that
 * the loop gives.
 */
import { findDir, NodeTypes, type ParentNode } from '@vue/compiler-dom'

/**
 * What follows a dot is no name of its own: `row.item > 1` gives just `row`.
 */
const namesIn = (code: string): string[] => code.match(/(?<![\w$.])[a-z_$][\w$]*/gi) ?? []
const codeOf = (expression: object | undefined) =>
  expression && 'content' in expression ? String(expression.content) : ''

/** Throws for loops that would compile, and then draw nothing without any error. */
export function checkLoops({ children }: ParentNode): void {
  for (const node of children) {
    if (node.type !== NodeTypes.ELEMENT) continue
    const loop = findDir(node, 'for', true)
    if (loop) {
      if (!loop.forParseResult) throw new SyntaxError(`<${node.tag}> 的 v-for 应写作 "item in list"`)
      const { value, key, index } = loop.forParseResult
      const own = [value, key, index].map(codeOf).flatMap(namesIn)
      // Quoted texts go first, so that `kind === 'item'` doesn't count as reading `item`.
      const condition = codeOf(findDir(node, /^(else-)?if$/)?.exp).replace(/'[^']*'|"[^"]*"/g, '')
      const early = namesIn(condition).find((name) => own.includes(name))
      if (early) {
        throw new SyntaxError(
          `<${node.tag}> 的 v-if 先于 v-for 执行，读不到 ${early}；请把 v-for 写在外层的 <template> 上`,
        )
      }
    }
    checkLoops(node)
  }
}
