import { isOn, type ControlDescriptor } from '../../common/design'
import { fieldOf } from '../../common/fields/field'

/**
 * A page of the client that shows a form, as menus, frames and scripts write it. Scripts may put an id together. Designs hold
 * pictures as long texts, so it looks back only where there is a page.
 */
const formPages =
  /\b(?:p|sc)?show\?(?<!https?:[^'"`\s]*)(?:[^'"`\s#]*&)?formid=([\w-]+)(?=$|[&'"`])(?!['"`]\s*\+)/gi

/** The ids of the forms that links, references and addresses open, wherever in a design they stand. */
export function linkedForms(part: unknown): string[] {
  if (typeof part === 'string') return Array.from(part.matchAll(formPages), ([, id = '']) => id)
  if (typeof part !== 'object' || part === null) return []
  const { islink, linkformid } = part as Record<string, unknown>
  const { holds, settings } = fieldOf(part as ControlDescriptor)
  const isReference = holds === 'reference' && isOn(settings.autorefer)
  const own = [isOn(islink) && linkformid, isReference && settings.referformid]
  return [
    ...own.filter((id): id is string => typeof id === 'string' && id !== ''),
    ...Object.values(part).flatMap(linkedForms),
  ]
}

/** "showDialog({ id: 'order', name: 'order' })", whose name is the form, and "#/show?formid=order" */
const opening = /(?:\bname["']?\s*:\s*["'`]|\bformid=)([\w-]+)/g

/** Those that scripts open by their ids. */
export function scriptedForms(part: unknown): string[] {
  if (typeof part === 'string') return [...part.matchAll(opening)].flatMap(([, id]) => id ?? [])
  return typeof part === 'object' && part !== null ? Object.values(part).flatMap(scriptedForms) : []
}
