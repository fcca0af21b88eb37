import { events } from './events'
import { store, storedJson } from './storage'

/** How many pages show each form. The stored list alone would forget a form with the first of them. */
const pages = new Map<string, number>()

const openForms = () => storedJson<string[]>('zolva_forms', [])

export function pushForm(id: string): void {
  pages.set(id, (pages.get(id) ?? 0) + 1)
  const ids = openForms()
  if (!ids.includes(id)) store('zolva_forms', JSON.stringify([...ids, id]))
}

/** The page itself stops listening: `useEvent` does so. */
export function popForm(id: string): void {
  const left = (pages.get(id) ?? 1) - 1
  pages.set(id, left)
  if (left <= 0) store('zolva_forms', JSON.stringify(openForms().filter((other) => other !== id)))
}

/** Hands a message to every other open form. */
export function callParent(callerId: string, message: unknown): void {
  for (const id of openForms()) if (id !== callerId) events.emit(`callParent${id}`, message)
}
