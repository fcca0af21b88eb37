import { h, type FunctionalComponent } from 'vue'
import { iconClass } from '../words'

const made = new Map<string, FunctionalComponent>()

/** The icon that a design names by its classes, for the kit's `icon` properties; none for empty words. */
export function namedIcon(words: string | undefined): FunctionalComponent | undefined {
  const classes = iconClass(words)
  if (!classes) return undefined
  // One component for each name, so that a redraw keeps the element.
  let icon = made.get(classes)
  if (!icon) made.set(classes, (icon = () => h('i', { class: classes, 'aria-hidden': 'true' })))
  return icon
}
