/** The fragment that this page was opened with. */
let openedPath = location.hash

/** A page that stood by has got its address later. */
export function notePath(): void {
  openedPath = location.hash
}

export function getPath(): string {
  return openedPath
}

/**
 * The query parameters of the whole page address. Values are not decoded and end at a second "=": scripts rely on
 * it. Encoded values are read from the route's query instead.
 */
export function getUrlCode(address = location.href): Record<string, string> {
  const query = address.split('?').slice(1).join('?')
  const codes: Record<string, string> = {}
  for (const pair of query ? query.split('&') : []) {
    const [name = '', value = ''] = pair.split('=')
    codes[name] = value
  }
  return codes
}
