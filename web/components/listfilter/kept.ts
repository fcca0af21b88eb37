import { store } from '@/lib/store'

/** What a filter has kept in this browser; nothing when it can't be read. */
export function readKept(key: string): unknown {
  try {
    return JSON.parse(store.get(key) || 'null') ?? undefined
  } catch {
    return undefined
  }
}
