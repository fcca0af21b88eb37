import type { Rolldown } from 'vite'

const web = process.cwd().replaceAll('\\', '/') + '/web'
const start = web + '/main/main.ts'
/** It lives without the client, and must not get its start with the little that they share. */
const smallPage = web + '/iconfont/iconset.ts'
/** The frame loads it for the scripts of its tabs, and must not get the whole form with it. */
const library = web + '/lib/scripts/library.ts'
/** What most forms load at once, and a page that stands by ahead. */
const formParts = web + '/components/formshow/preloaded-parts.ts'
/** The pages that people wait for every day. */
const dailyPages = {
  login: web + '/pages/login/Login.vue',
  frame: web + '/pages/index/Index.vue',
  form: web + '/pages/show/Show.vue',
  portal: web + '/pages/pshow/PortalPage.vue',
}

/**
 * Puts what the daily pages import into one file for each set of them that shares it. Left alone, the bundler makes a
 * file of every module that some rare dialog uses too, and browsers fetch only six at a time.
 */
export function pageChunks(): Rolldown.CodeSplittingGroup {
  const known = new Map<string, Set<string>>()

  return {
    debugName: 'pages',
    includeDependenciesRecursively: false,
    name(id, graph) {
      const isUsedBy = (file: string) => {
        const imports = known.get(file) ?? allImports(file, graph)
        known.set(file, imports)
        return imports.has(id)
      }
      if (isUsedBy(start)) return isUsedBy(smallPage) ? null : 'start'
      const users = Object.entries(dailyPages).filter(([, file]) => isUsedBy(file))
      const name = users.map(([page]) => page).join('-')
      const isOfHosts = ['form', 'portal', 'form-portal'].includes(name)
      if (isOfHosts && (id === library || isUsedBy(library))) return 'library'
      if (name) return name
      const parts = graph.getModuleInfo(formParts)?.dynamicallyImportedIds ?? []
      return parts.some((part) => part === id || isUsedBy(part)) ? 'parts' : null
    },
  }
}

function allImports(file: string, graph: Rolldown.ChunkingContext): Set<string> {
  const module = graph.getModuleInfo(file)
  if (!module) throw new Error(`${file} is no part of the build`)
  const found = new Set(module.importedIds)
  for (const id of found) for (const next of graph.getModuleInfo(id)?.importedIds ?? []) found.add(next)
  return found
}
