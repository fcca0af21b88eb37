import { refuse } from './refusal'

/** What the smallest entry takes. */
const leastSize = 4000

interface Share<Content> {
  entries: Map<string, { content: Content; size: number }>
  size: number
}

/**
 * What clients name by a key of their own and ask for again later: only its owner finds it. When it is full, the oldest
 * entries of whoever takes the most room give way, so nobody pushes out the others'. Sizes are in characters.
 */
export function createMemory<Content>(capacity: number) {
  const shares = new Map<string, Share<Content>>()
  let total = 0

  function forget(owner: string, key: string): void {
    const share = shares.get(owner)
    const entry = share?.entries.get(key)
    if (!share || !entry) return
    share.entries.delete(key)
    share.size -= entry.size
    total -= entry.size
    if (!share.entries.size) shares.delete(owner)
  }

  function makeRoom(): void {
    while (total > capacity) {
      const [owner, { entries }] = [...shares].reduce((found, next) =>
        next[1].size > found[1].size ? next : found,
      )
      const [oldest = ''] = entries.keys()
      forget(owner, oldest)
    }
  }

  return {
    keep(owner: string, key: string, content: Content, contentSize: number): void {
      forget(owner, key)
      const share: Share<Content> = shares.get(owner) ?? { entries: new Map(), size: 0 }
      const size = Math.max(contentSize, leastSize)
      share.entries.set(key, { content, size })
      share.size += size
      total += size
      shares.set(owner, share)
      makeRoom()
      if (!share.entries.has(key)) refuse('服务器暂时存不下这么多数据，请缩小范围后再试')
    },
    find: (owner: string, key: string): Content | undefined => shares.get(owner)?.entries.get(key)?.content,
  }
}
