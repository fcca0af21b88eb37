import { addTo } from './add-to'
import { onceFor } from './read-once'

/**
 * Fields that a form writes by itself when others change. A field goes by its path in the record: "itotal" in the head,
 * "order_lines.iamount" in a row. "*" and "order_lines.*" stand for all that are there, "order_lines." for the rows
 * themselves, which come and go. What begins with "*." counts in every body.
 */
export interface FieldLink {
  from: ReadonlySet<string>
  to: readonly string[]
  /** It may happen with any change, and with none. */
  anytime?: boolean
}

export const fieldPath = (body: string, field: string): string => (body ? `${body}.${field}` : field)

/** "*" of the head or of the same body. */
const anyBeside = (path: string): string => path.replace(/[^.]+$/, '*')

export const isAnyField = (path: string): boolean => path.endsWith('*')

export const isAmong = (paths: ReadonlySet<string>, path: string): boolean =>
  paths.has(path) || paths.has(anyBeside(path))

/** Forms have many links, and each of their fields is asked about. */
const byTrigger = onceFor((links: readonly FieldLink[]) => {
  const found = new Map<string, FieldLink[]>()
  for (const link of links) for (const trigger of link.from) addTo(found, trigger, link)
  return found
})

/** All that changes with these fields, in however many steps. */
export function followingFields(links: readonly FieldLink[], changed: readonly string[]): Set<string> {
  const linksAt = byTrigger(links)
  const followed = new Set<FieldLink>()
  const reached = new Set(changed)
  // What is found on the way is visited too.
  for (const path of reached) {
    const [body, field] = path.includes('.') ? path.split('.', 2) : []
    const triggers = body === undefined ? [path, '*'] : [path, `${body}.*`, `*.${field}`, '*.*']
    if (isAnyField(path)) {
      const isMet = (trigger: string) => anyBeside(trigger.replace(/^\*(?=\.)/, body ?? '')) === path
      triggers.push(...[...linksAt.keys()].filter(isMet))
    }
    for (const link of triggers.flatMap((trigger) => linksAt.get(trigger) ?? [])) {
      if (followed.has(link)) continue
      followed.add(link)
      for (const target of link.to) reached.add(target)
    }
  }
  for (const path of changed) reached.delete(path)
  return reached
}

/** What may differ though nobody has changed a field that it follows from. */
export const writtenAnytime = (links: readonly FieldLink[]): Set<string> =>
  new Set(links.flatMap(({ to, anytime }) => (anytime ? to : [])))
