import { safeUrl } from '@common/safe-url'

/** Which file the page's address asks for, and whether the user may keep a copy. */
export function readRequest(query: string): { file: string; mayDownload: boolean } {
  const parameters = new URLSearchParams(query)
  return { file: safeUrl(parameters.get('file')), mayDownload: parameters.get('dl') !== '0' }
}
