// Every `import()` of the built clients comes here: `importedWhole` in vite-plugins.ts puts this in the place of Vite's
// own loader.

/** What the entry page has asked for itself. */
const asked = new Set([...document.querySelectorAll('link, script')].map(({ href, src }) => href || src))
const arrivals = new Map()

/** Firefox never asks again for a module that it could not get once, not even ahead. */
const remembersLoss = navigator.userAgent.includes('Firefox')

/** Fetches all files that a module needs before the browser imports it. */
export async function __vitePreload(importModule, files = [], importer = location.href) {
  await Promise.all(files.map((file) => arrival(new URL(file, importer).href)))
  return importModule()
}

/** For an import whose module goes through a function first. */
export const __vitePreloadThunk = async (...imported) => (await __vitePreload(...imported))?.()

function arrival(address) {
  const known = arrivals.get(address)
  if (known) return known
  const coming = fetchFile(address)
  arrivals.set(address, coming)
  coming.catch(() => arrivals.delete(address))
  return coming
}

async function fetchFile(address) {
  if (asked.has(address)) return
  const isSheet = address.endsWith('.css')
  const hasCome = remembersLoss && !isSheet ? await fetched(address) : await linked(address, isSheet)
  if (hasCome) return
  const reply = await fetch(address, { method: 'HEAD', cache: 'no-store' }).catch(() => undefined)
  // Clients know these words (common/late-code.ts).
  throw new Error(`${reply?.status === 404 ? 'No longer there' : 'Unable to preload'}: ${address}`)
}

/** The browser keeps it, and has it at hand for the import. */
const fetched = (address) =>
  fetch(address)
    .then(async (reply) => reply.ok && Boolean(await reply.blob()))
    .catch(() => false)

async function linked(href, isSheet) {
  const link = document.createElement('link')
  const rel = isSheet ? 'stylesheet' : 'modulepreload'
  Object.assign(link, { rel, crossOrigin: '', href })
  const hasCome = await new Promise((resolve) => {
    link.onload = () => resolve(true)
    link.onerror = () => resolve(false)
    document.head.append(link)
  })
  if (!hasCome) link.remove()
  return hasCome
}
