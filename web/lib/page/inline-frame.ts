/**
 * The address for an inline frame of this page. A browser leaves the frame empty when two pages above it have the same
 * address apart from the fragment, and all pages of the client do: deeper ones tell themselves apart by a parameter.
 */
export function frameAddress(address: string): string {
  const url = new URL(address, location.href)
  const above = pagesAbove()
  if (above.filter((page) => page === withoutFragment(url.href)).length < 2) return address
  url.searchParams.set('level', String(above.length))
  // Scripts read all parameters behind the first "?"; a leading "&" keeps theirs apart from ours.
  return url.href.replace(/(#[^?]*\?)(?!&)/, '$1&')
}

/** Addresses of this page and of those around it. */
function pagesAbove(): string[] {
  const pages: string[] = []
  for (let page: Window = window; ; page = page.parent) {
    pages.push(addressOf(page))
    if (page === page.parent) return pages
  }
}

function addressOf(page: Window): string {
  try {
    return withoutFragment(page.location.href)
  } catch {
    return ''
  }
}

const withoutFragment = (address: string) => address.split('#')[0] ?? ''
