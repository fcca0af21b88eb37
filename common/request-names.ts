/** The header by which a request is named: its name, a blank, and which try it is. */
export const requestHeader = 'requestname'

/** In milliseconds. Who does the same later than that wants it done anew. */
const longestDoubt = 600_000
/** While there is no connection, pages go on asking for what they show. */
const mostLost = 200

interface Named {
  name: string
  attempt: number
}

interface Lost extends Named {
  since: number
}

export interface NamedRequest {
  headers: Record<string, string>
  /** No answer came, or none that could be read. */
  lose(): void
  /** Who sends the same again would still do so under this name. */
  isLost(): boolean
  /** The answer is known after all: who sends the same again means something new. */
  hear(): void
}

/**
 * Names all requests of a page, so that a server which has done what it was asked knows one that comes again. Whoever
 * sends the same once more because no answer came, sends it under its former name.
 */
export function createRequestNames(now = Date.now): (content?: string) => NamedRequest {
  const lost = new Map<string, Lost>()
  // `randomUUID` is missing where people reach the server by plain http.
  const page = Array.from(crypto.getRandomValues(new Uint32Array(4)), (part) => part.toString(36)).join('')
  let count = 0

  function findLost(content: string): Lost | undefined {
    const former = lost.get(content)
    return former && former.since > now() - longestDoubt ? former : undefined
  }

  function nameOf(content: string): Named {
    const former = findLost(content)
    lost.delete(content)
    return former
      ? { name: former.name, attempt: former.attempt + 1 }
      : { name: `${page}-${++count}`, attempt: 1 }
  }

  return (content = '') => {
    const { name, attempt } = nameOf(content)
    return {
      headers: { [requestHeader]: `${name} ${attempt}` },
      lose() {
        if (!content) return
        lost.set(content, { name, attempt, since: now() })
        const [oldest] = lost.keys()
        if (lost.size > mostLost && oldest !== undefined) lost.delete(oldest)
      },
      isLost: () => findLost(content)?.name === name,
      hear() {
        if (lost.get(content)?.name === name) lost.delete(content)
      },
    }
  }
}
