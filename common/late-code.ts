/** What clients load on first use, and why it may not come. */

/** How browsers and the build's loader (`scripts/load-code.mjs`) say that the connection was lost meanwhile. */
export const isLost = ({ message }: Error): boolean =>
  /dynamically imported module|Importing a module script failed|Unable to preload/.test(message)

/** The page is older than the client that the server has now, and its files are gone. */
export const isOutdated = (error: unknown): boolean =>
  error instanceof Error && error.message.startsWith('No longer there')

export function codeFault(error: Error): string {
  if (isOutdated(error)) return '有新版本，请保存后刷新页面'
  return isLost(error) ? '页面加载失败，请检查网络后重试' : error.message
}

/** Seconds between two tries, at most. */
const longestPause = 30

/** Loads code and asks again until the connection is back. `tellLost` hears once that it is away. */
export async function lateCode<Code>(load: () => Promise<Code>, tellLost?: () => void): Promise<Code> {
  for (let tries = 1; ; tries++) {
    try {
      return await load()
    } catch (error) {
      if (!(error instanceof Error && isLost(error))) throw error
      if (tries === 1) tellLost?.()
      await new Promise((resolve) => setTimeout(resolve, Math.min(tries, longestPause) * 1000))
    }
  }
}
