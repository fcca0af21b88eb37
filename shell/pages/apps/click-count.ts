import { store, storedJson } from '@shell/lib/storage'

/** Counts how often a function was opened from the apps tab. */
export function setClickCount(id: string): void {
  const counts = storedJson<Record<string, number>>('clickcount', {})
  const key = `menu_${id}`
  store('clickcount', JSON.stringify({ ...counts, [key]: (counts[key] ?? 0) + 1 }))
}
