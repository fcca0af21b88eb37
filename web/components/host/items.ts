import { onScopeDispose } from 'vue'
import type { ControlDescriptor } from '@common/design'
import { knownOf } from '@/lib/identity'
import type { Row } from './host'

/** A control on a page. All lines of a card share its descriptor, and scripts may give one a copy. */
export interface PageItem {
  readonly id: string
  readonly config: ControlDescriptor
  /** In a line: its card, and the row. */
  readonly parentrow?: string | undefined
  readonly formdata?: Row | undefined
  readonly isOpen: boolean
  /** The controls that it hides: itself, or some inside it. */
  readonly hiddenControls: readonly ControlDescriptor[]
  takeCursor(stopsSave: boolean): void
}

const itemsOf = knownOf(() => new Set<PageItem>())

/** Called while an item is set up, also before the code of its control has come. */
export function enterItem(host: object, item: PageItem): void {
  const items = itemsOf(host).add(item)
  onScopeDispose(() => items.delete(item))
}

/** The items on a host's page: those of the page itself, or those in the lines of its cards. */
export const itemsOn = (host: object, areInLines: boolean): PageItem[] =>
  [...itemsOf(host)].filter(({ parentrow }) => Boolean(parentrow) === areInLines)
