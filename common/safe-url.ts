/**
 * Addresses come from menus, designs, replies and queries. Relative, http and https addresses pass; anything else
 * (`javascript:`, `data:` and the like) gives the empty text.
 */
export function safeUrl(address: unknown): string {
  if (typeof address !== 'string') return ''
  // Browsers skip blanks and control characters when they look for the scheme.
  const scheme = /^([^/?#:]*):/.exec(address.replace(/[\u0000-\u0020]/g, ''))?.[1]
  return scheme === undefined || /^https?$/i.test(scheme) ? address.trim() : ''
}
