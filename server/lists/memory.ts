/**
 * What clients name by a key of their own and ask for again later: only its owner finds it. When it is full, the oldest
 * entry of whoever has the most gives way, so nobody pushes out the others'.
 */
export function createMemory<Content>(most: number) {
  const owners = new Map<string, Map<string, Content>>()

  function makeRoom(): void {
    const all = [...owners]
    if (all.reduce((sum, [, entries]) => sum + entries.size, 0) <= most) return
    const [owner, entries] = all.reduce((found, next) => (next[1].size > found[1].size ? next : found))
    const [oldest = ''] = entries.keys()
    entries.delete(oldest)
    if (!entries.size) owners.delete(owner)
  }

  return {
    keep(owner: string, key: string, content: Content): void {
      const entries = owners.get(owner) ?? new Map<string, Content>()
      entries.delete(key)
      owners.delete(owner)
      owners.set(owner, entries.set(key, content))
      makeRoom()
    },
    find: (owner: string, key: string): Content | undefined => owners.get(owner)?.get(key),
  }
}
