import { isOn, type ControlDescriptor } from '../../common/design'
import { fieldOf } from '../../common/fields/field'

/**
 * A page of the client that shows a form, as menus, frames and scripts write it. Scripts may put an id together. Designs hold
 * pictures as long texts, so it looks back only where there is a page.
 */
const formPages =
  /\b(?:p|sc)?show\?(?<!https?:[^'"`\s]*)(?:[^'"`\s#]*&)?formid=([\w-]+)(?=$|[&'"`])(?!['"`]\s*\+)/gi

/** "showDialog({ id: 'order', name: 'order' })", whose name is the form. Other things have names, too. */
const dialogs = /\bname["']?\s*:\s*["'`]([\w-]+)/g

/** The ids of the forms that links, references and addresses open, wherever in a design they stand. */
export function linkedForms(part: unknown, written = [formPages]): string[] {
  if (typeof part === 'string')
    return written.flatMap((opening) => Array.from(part.matchAll(opening), ([, id = '']) => id))
  if (typeof part !== 'object' || part === null) return []
  const { islink, linkformid } = part as Record<string, unknown>
  const { holds, settings } = fieldOf(part as ControlDescriptor)
  const isReference = holds === 'reference' && isOn(settings.autorefer)
  const own = [isOn(islink) && linkformid, isReference && settings.referformid]
  return [
    ...own.filter((id): id is string => typeof id === 'string' && id !== ''),
    ...Object.values(part).flatMap((one) => linkedForms(one, written)),
  ]
}

/** With those that scripts open in dialogs. */
export const openedForms = (design: unknown): string[] => linkedForms(design, [formPages, dialogs])
