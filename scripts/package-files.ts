/*
 * Lists the files of chosen package folders once, when the plugin is made. A build emits copies of
 * what is listed, and the development server answers requests from the same list.
 */
import { readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import type { Plugin } from 'vite'

/** Serves folders of installed packages as they are. The keys are their places below the client. */
export function packageFiles(folders: Record<string, string>): Plugin {
  const files = new Map<string, string>()
  for (const [place, folder] of Object.entries(folders)) {
    // Expects flat folders: a subfolder's name would be listed too, and reading it as a file
    // throws.
    for (const name of readdirSync(join('node_modules', folder))) {
      files.set(`${place}/${name}`, join('node_modules', folder, name))
    }
  }
  return {
    name: 'package-files',
    generateBundle() {
      for (const [fileName, source] of files) {
        this.emitFile({ type: 'asset', fileName, source: readFileSync(source) })
      }
    },
    configureServer({ config, middlewares }) {
      middlewares.use((request, response, next) => {
        // With the base `/app/`, a request for `/app/fonts/a.woff?v=1` looks up `fonts/a.woff`.
        const file = files.get((request.url ?? '').replace(/\?.*/, '').slice(config.base.length))
        if (!file) return next()
        // Browsers compile WebAssembly while it still arrives only if it has this type.
        if (file.endsWith('.wasm')) response.setHeader('content-type', 'application/wasm')
        response.end(readFileSync(file))
      })
    },
  }
}
