import type { Host } from './host'

/** Whether the user sees the host: a closed dialog or drawer keeps its form. */
export function isShown({ parent, options: { around } }: Host): boolean {
  return (around?.isOpen() ?? true) && (!parent || isShown(parent))
}
