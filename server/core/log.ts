const secrets =
  'userinfo|pwd1?|emailpwd|oldpwd|loginpwd|password|token|connstr|info|cookie|flag|openid|validatecode'
const inAddress = new RegExp(`\\b(${secrets})=[^&\\s"']*`, 'gi')
const inRecord = new RegExp(
  `(["']?\\b(?:${secrets})["']?\\s*:\\s*)(?:"(?:[^"\\\\]|\\\\.)*"|'[^']*'|[^,}\\s]+)`,
  'gi',
)

/** Takes passwords, tokens and connection texts out of a line before it is written anywhere. */
function maskSecrets(line: string): string {
  return line.replace(inAddress, '$1=***').replace(inRecord, '$1***')
}

/** One line about a request that failed for a reason of the server's own. */
export function failureLine(request: string, error: unknown, now: Date): string {
  const [message = '', place = ''] = (
    error instanceof Error && error.stack ? error.stack : String(error)
  ).split(/\n\s*(?=at )/)
  return `${now.toISOString()} ${request}: ${maskSecrets(message.replace(/\s+/g, ' ')).slice(0, 500)} ${place}`
}
