import { isOn, type ControlDescriptor } from '../../common/design'
import { columnKind } from '../../common/fields/column-kinds'
import { fieldOf } from '../../common/fields/field'
import { formsOpenedBy, namesGiven, type OpenedForm } from './opening-scripts'

/**
 * A page of the client that shows a form, as menus, frames and scripts write it. Scripts may put an id together. Designs hold
 * pictures as long texts, so it looks back only where there is a page.
 */
const formPages =
  /\b(?:p|sc)?show\?(?<!https?:[^'"`\s]*)(?:[^'"`\s#]*&)?formid=([\w-]+)(?=$|[&'"`])(?!['"`]\s*\+)(?=([^'"`\s]*))/gi

/** The forms that links, references and addresses open, wherever in a design they stand. */
function linkedForms(part: unknown): OpenedForm[] {
  if (typeof part === 'string')
    return Array.from(part.matchAll(formPages), ([page, id = '', more = '']) => ({
      id,
      address: `#/${page}`,
      namedIn: part,
      given: Array.from((page + more).matchAll(/[?&](?!formid=)(\w+)=/g), ([, name = '']) => name),
    }))
  if (typeof part !== 'object' || part === null) return []
  const { islink, linkformid, linkpara, coltype } = part as Record<string, unknown>
  // A column that was a link keeps its settings.
  const opens = isOn(islink) && (typeof coltype !== 'string' || columnKind({ coltype }).isLink)
  const given = (names: unknown) => namesGiven(typeof names === 'string' ? names : '')
  const { holds, settings } = fieldOf(part as ControlDescriptor)
  const isReference = holds === 'reference' && isOn(settings.autorefer)
  const own = [
    { id: opens && linkformid, given: given(linkpara) },
    { id: isReference && settings.referformid },
    // It is told the field's value, too, by a name of its own.
    {
      id: isOn(settings.linkinto) && settings.referviewformid,
      given: given(settings.linkpara)?.concat('keyvalue'),
    },
  ]
  return [
    ...own.flatMap(({ id, ...how }) => (typeof id === 'string' && id ? { id, namedIn: part, ...how } : [])),
    ...Object.values(part).flatMap(linkedForms),
  ]
}

/** All of them, with those that scripts open. */
export const openedForms = (design: unknown): OpenedForm[] => [
  ...linkedForms(design),
  ...formsOpenedBy(textsIn(design)),
]

const textsIn = (part: unknown): string[] =>
  typeof part === 'string' ? [part] : Object.values(Object(part) as object).flatMap(textsIn)
