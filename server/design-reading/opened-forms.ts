import type { AnyNode } from 'acorn'
import { isOn, type ControlDescriptor } from '../../common/design'
import { fieldOf } from '../../common/fields/field'
import { lastName, parseScript, partsOf } from '../../common/script-nodes'

export interface OpenedForm {
  id: string
  /** "#/show?formid=order", where an address opens it. */
  address?: string
}

/**
 * A page of the client that shows a form, as menus, frames and scripts write it. Scripts may put an id together. Designs hold
 * pictures as long texts, so it looks back only where there is a page.
 */
const formPages =
  /\b(?:p|sc)?show\?(?<!https?:[^'"`\s]*)(?:[^'"`\s#]*&)?formid=([\w-]+)(?=$|[&'"`])(?!['"`]\s*\+)/gi

/** The forms that links, references and addresses open, wherever in a design they stand. */
function linkedForms(part: unknown): OpenedForm[] {
  if (typeof part === 'string')
    return Array.from(part.matchAll(formPages), ([page, id = '']) => ({ id, address: `#/${page}` }))
  if (typeof part !== 'object' || part === null) return []
  const { islink, linkformid } = part as Record<string, unknown>
  const { holds, settings } = fieldOf(part as ControlDescriptor)
  const isReference = holds === 'reference' && isOn(settings.autorefer)
  const own = [isOn(islink) && linkformid, isReference && settings.referformid]
  return [
    ...own.flatMap((id) => (typeof id === 'string' && id ? { id } : [])),
    ...Object.values(part).flatMap(linkedForms),
  ]
}

/** All of them, with those that scripts open in dialogs. */
export const openedForms = (design: unknown): OpenedForm[] => [...linkedForms(design), ...dialogForms(design)]

/** Those that scripts open in dialogs and drawers, where they name them: "showDialog({ id: 'order', name: 'order' })". */
function dialogForms(part: unknown): OpenedForm[] {
  if (typeof part === 'string') return /\b(?:showDialog|openDrawer)\b/.test(part) ? openedBy(part) : []
  return typeof part === 'object' && part !== null ? Object.values(part).flatMap(dialogForms) : []
}

function openedBy(script: string): OpenedForm[] {
  const nodes: AnyNode[] = []
  try {
    nodes.push(parseScript(script))
  } catch {
    // Whoever saved it was told.
  }
  // What is found on the way is read too.
  for (const node of nodes) nodes.push(...partsOf(node))
  return nodes.flatMap(openedByCall)
}

function openedByCall(node: AnyNode): OpenedForm[] {
  if (node.type !== 'CallExpression' || !/^(?:showDialog|openDrawer)$/.test(lastName(node.callee) ?? ''))
    return []
  const [options] = node.arguments
  const settings = options?.type === 'ObjectExpression' ? options.properties : []
  const named = (wanted: string) =>
    settings.flatMap((each) =>
      each.type === 'Property' && lastName(each.key) === wanted ? [each.value] : [],
    )
  const [name] = named('name')
  // With an address, which other settings may bring, the name is no form.
  const isForm = settings.every(({ type }) => type === 'Property') && !named('src').length
  return isForm && name?.type === 'Literal' && typeof name.value === 'string' ? [{ id: name.value }] : []
}
