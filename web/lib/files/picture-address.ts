import { safeUrl } from '@common/safe-url'
import { baseUrl } from '../server'

/** Pictures of records and designs: whole addresses, pictures written out as text, or files below the server. */
export function pictureAddress(value: unknown): string {
  const address = String(value ?? '').trim()
  if (!address || /^data:image\//i.test(address)) return address
  if (/^(https?:)?\/\//i.test(address)) return safeUrl(address)
  // Anything with another scheme is no picture.
  return safeUrl(address) && baseUrl() + address.replace(/^\//, '')
}
