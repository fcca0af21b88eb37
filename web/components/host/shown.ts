import type { FormHost } from './host'

/** Whether the user sees the host: a closed dialog or drawer keeps its form. */
export function isShown({ parent, options: { around } }: FormHost): boolean {
  return (around?.isOpen() ?? true) && (!parent || isShown(parent))
}
