import {
  compile,
  DOMDirectiveTransforms,
  NodeTypes,
  parse,
  type CompilerOptions,
  type DirectiveTransform,
  type NodeTransform,
} from '@vue/compiler-dom'
import { isGloballyAllowed } from '@vue/shared'
import { camelize, capitalize, resolveComponent, toDisplayString, type Component } from 'vue'
import { shownNumber } from '@common/rounding'
import { styledMarkup } from '../markup'
import { checkLoops } from './loop-check'
import { markBoxes } from './markup-boxes'
import * as vue from './runtime'
import { kitProps } from './stored-props'
import type { Template } from './templates'
import { bindValueMarks } from './value-marks'

/** What a template shows as markup may come from a record. */
const html: DirectiveTransform = (directive, node, context) => {
  const { exp } = directive
  if (exp && 'content' in exp) exp.content = `_Vue.styledMarkup(${String(exp.content)})`
  return DOMDirectiveTransforms.html?.(directive, node, context) ?? { props: [] }
}

/** The theme leaves these buttons to the browser and to the company's own sheets. */
const markButton: NodeTransform = (node) => {
  if (node.type !== NodeTypes.ELEMENT || node.tag !== 'button') return
  const { props, loc } = node
  props.push({ type: NodeTypes.ATTRIBUTE, name: 'data-own', nameLoc: loc, value: undefined, loc })
}

const options: CompilerOptions = {
  nodeTransforms: [markButton],
  directiveTransforms: { html },
  // Labels keep the line breaks of their text.
  whitespace: 'preserve',
  comments: false,
  // Stored templates are forgiven what a browser forgives.
  onError: (error) => console.warn(error.message),
}

let controls: Record<string, unknown> = {}
/** The kit's controls that templates have named. */
const named = new Set<unknown>()

function resolveTag(tag: string): Component | string {
  const control = controls[capitalize(camelize(tag))] as Component | undefined
  if (control) named.add(control)
  return control ?? resolveComponent(tag)
}

/** The controls themselves stay in the tree, unwrapped: their parents and the scripts' `$refs` look for them. */
function withKitProps(create: typeof vue.createBlock): typeof vue.createBlock {
  return (type, props, ...rest) => create(type, props && named.has(type) ? kitProps(props) : props, ...rest)
}

const runtime = {
  ...vue,
  createBlock: withKitProps(vue.createBlock),
  createVNode: withKitProps(vue.createVNode),
  styledMarkup,
  toDisplayString: (value: unknown) => toDisplayString(shownNumber(value)),
  resolveComponent: resolveTag,
}

let count = 0

export async function compileTemplate(text: string): Promise<Template> {
  // The key tells templates apart: what one has drawn is never taken for the other's.
  const tree = parse(`<span key="${++count}">${text}</span>`, options)
  checkLoops(tree)
  bindValueMarks(tree)
  markBoxes(tree)
  const { code, ast } = compile(tree, options)
  // Templates are designers' code, as scripts are.
  // eslint-disable-next-line no-restricted-syntax
  const draw = (new Function('Vue', code) as (helpers: typeof runtime) => Template['draw'])(runtime)
  if (ast.components.some((tag) => /^el-?[a-z]/i.test(tag))) ({ controls } = await import('./all-controls'))
  return { draw: (scope, cache) => draw(namesOf(scope), cache) }
}

const known = new WeakMap<object, object>()

/** Every name of a template is its scope's, whether it is there or not; names of the page are out of its reach. */
function namesOf(scope: object): object {
  const names =
    known.get(scope) ??
    new Proxy(scope, {
      has: (_scope, name) => typeof name === 'string' && !name.startsWith('_') && !isGloballyAllowed(name),
      get: (target, name) => Reflect.get(target, name) as unknown,
      set: (target, name, value) => Reflect.set(target, name, value),
    })
  known.set(scope, names)
  return names
}
