// Every `import()` of the built clients comes here: `importedWhole` in vite-plugins.ts puts this in the place of Vite's
// own loader.

const arrivals = new Map()

/** The build's own. Browser extensions add others. */
const sheets = () => [...document.querySelectorAll('link[rel=stylesheet][crossorigin]')]
/** Nothing shows without the entry page's. */
const firstSheets = sheets().map(({ href }) => href)

/** Fetches all files that a module needs before the browser imports it. */
export async function __vitePreload(importModule, files = [], importer = location.href) {
  await Promise.all([...firstSheets, ...files].map((file) => arrival(new URL(file, importer).href)))
  return importModule()
}

/** For an import whose module goes through a function first. */
export const __vitePreloadThunk = async (...imported) => (await __vitePreload(...imported))?.()

function arrival(address) {
  const coming = arrivals.get(address) ?? fetchFile(address)
  arrivals.set(address, coming)
  coming.catch(() => arrivals.delete(address))
  return coming
}

/** Browsers never ask again for a module that they could not get once, be it ahead. So a script is fetched as a file first. */
async function fetchFile(href) {
  if (href.endsWith('.css') && (await linked(href))) return
  const reply = await fetch(href).catch(() => undefined)
  const file = await reply?.blob().catch(() => undefined)
  // The browser keeps a script, and has it at hand for the import.
  if (reply?.ok && file?.type.includes('javascript')) return
  // Clients know these words (common/late-code.ts).
  throw new Error(`${reply?.status === 404 ? 'No longer there' : 'Unable to preload'}: ${href}`)
}

/** What was lost, be it by the entry page, gives its place to the next try. */
async function linked(href) {
  const former = sheets().find((link) => link.href === href)
  if (former && (await hasCome(former))) return true
  const link = Object.assign(document.createElement('link'), { rel: 'stylesheet', crossOrigin: '', href })
  if (former) former.replaceWith(link)
  else document.head.append(link)
  return hasCome(link)
}

/** A lost sheet has no rules that could be read, nor has a page that a proxy sent in its place. */
const hasCome = (link) =>
  new Promise((tell) => (link.sheet ? tell(link) : (link.onload = link.onerror = tell)))
    .then(() => link.sheet?.cssRules.length > 0)
    .catch(() => false)
