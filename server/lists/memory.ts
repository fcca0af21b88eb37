/** What clients name by a key of their own and ask for again later: only its owner finds it. The oldest give way. */
export function createMemory<Content>(most: number) {
  const entries = new Map<string, Content>()
  const nameOf = (owner: string, key: string): string => JSON.stringify([owner, key])
  return {
    keep(owner: string, key: string, content: Content): void {
      const name = nameOf(owner, key)
      entries.delete(name)
      entries.set(name, content)
      for (const oldest of entries.keys()) {
        if (entries.size <= most) break
        entries.delete(oldest)
      }
    },
    find(owner: string, key: string): Content | undefined {
      return entries.get(nameOf(owner, key))
    },
  }
}
