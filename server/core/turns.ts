interface Limits {
  /** For all people together. */
  atOnce: number
  forOne: number
  /** Of one person: whoever is further behind is refused. */
  mostWaiting?: number
}

/** Keeps one person's large or slow work from taking the memory and the time of all. */
export interface Turns {
  /** Waits until the work may begin, and gives what says that it has ended. */
  begin(person: string): Promise<() => void>
  during<Result>(person: string, work: () => Promise<Result>): Promise<Result>
}

interface Waiting {
  person: string
  start(): void
}

/** `refuseMore` tells those who are too many to wait. */
export function createTurns(
  { atOnce, forOne, mostWaiting = Infinity }: Limits,
  refuseMore?: () => never,
): Turns {
  const waiting: Waiting[] = []
  /** How much of each person's work is under way. */
  const running = new Map<string, number>()
  let total = 0
  const runningFor = (person: string) => running.get(person) ?? 0

  /** Who has least under way comes first, then who has waited longest. */
  function startNext(): void {
    if (total >= atOnce) return
    let next: Waiting | undefined
    for (const each of waiting) {
      const count = runningFor(each.person)
      if (count < forOne && (!next || count < runningFor(next.person))) next = each
    }
    if (!next) return
    waiting.splice(waiting.indexOf(next), 1)
    count(next.person, 1)
    next.start()
    startNext()
  }

  function count(person: string, change: 1 | -1): void {
    total += change
    const left = runningFor(person) + change
    if (left) running.set(person, left)
    else running.delete(person)
  }

  async function begin(person: string): Promise<() => void> {
    if (waiting.filter((each) => each.person === person).length >= mostWaiting) refuseMore?.()
    await new Promise<void>((start) => {
      waiting.push({ person, start })
      startNext()
    })
    let isOver = false
    return () => {
      if (isOver) return
      isOver = true
      count(person, -1)
      startNext()
    }
  }

  return {
    begin,
    async during(person, work) {
      const end = await begin(person)
      try {
        return await work()
      } finally {
        end()
      }
    },
  }
}
