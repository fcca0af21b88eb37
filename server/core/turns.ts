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
  /** When they came to the front of their person's line, as a number that grows. */
  place: number
  start(): void
}

/** `refuseMore` tells those who are too many to wait. */
export function createTurns(
  { atOnce, forOne, mostWaiting = Infinity }: Limits,
  refuseMore?: () => never,
): Turns {
  /** A line for each person: what it costs to begin or end some work doesn't grow with how many others one of them has. */
  const lines = new Map<string, Waiting[]>()
  let lastPlace = 0
  /** How much of each person's work is under way. */
  const running = new Map<string, number>()
  let total = 0
  const runningFor = (person: string) => running.get(person) ?? 0

  /** Who has least under way comes first, then who has waited longest for their next: many at once don't hold up one. */
  function startNext(): void {
    if (total >= atOnce) return
    let next: { person: string; count: number; place: number } | undefined
    for (const [person, [first]] of lines) {
      const [count, place] = [runningFor(person), first?.place ?? 0]
      if (count >= forOne || (next && (count - next.count || place - next.place) > 0)) continue
      next = { person, count, place }
    }
    if (!next) return
    const line = lines.get(next.person)
    const first = line?.shift()
    if (line?.[0]) line[0].place = ++lastPlace
    else lines.delete(next.person)
    count(next.person, 1)
    first?.start()
    startNext()
  }

  function count(person: string, change: 1 | -1): void {
    total += change
    const left = runningFor(person) + change
    if (left) running.set(person, left)
    else running.delete(person)
  }

  async function begin(person: string): Promise<() => void> {
    const line = lines.get(person) ?? []
    if (line.length >= mostWaiting) refuseMore?.()
    await new Promise<void>((start) => {
      line.push({ place: ++lastPlace, start })
      lines.set(person, line)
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
