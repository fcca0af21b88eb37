import { Script } from 'node:vm'

const refusal = new Script(
  'texts.filter((text) => patterns.every((pattern) => !new RegExp(pattern).test(text)))',
)
const mostTime = 500

/**
 * The texts that none of the patterns takes. Nothing where designers have written one that can't be read, or that would
 * keep everybody waiting: forms refuse nothing by these either.
 */
export function refusedTexts(patterns: readonly string[], texts: readonly string[]): Set<string> | undefined {
  try {
    return new Set(refusal.runInNewContext({ patterns, texts }, { timeout: mostTime }) as string[])
  } catch {
    return undefined
  }
}
