import { brotliCompressSync, constants, gzipSync } from 'node:zlib'
import { existsSync, readdirSync, readFileSync, renameSync, writeFileSync } from 'node:fs'
import { basename, dirname, join, resolve } from 'node:path'
import type { Plugin } from 'vite'
import { firstChunk, limit } from './first-chunk.mjs'

/** Vite takes only `.html` files as entries, while the platform's pages end with `.htm`. */
export function entryPages(names: string[]): Plugin {
  const renamed = names.filter((name) => name !== 'pdf/web/viewer')
  return {
    name: 'entry-pages',
    config: (config) => ({
      build: {
        rollupOptions: {
          input: names.map((name) => resolve(config.root ?? '.', name + '.html')).filter(existsSync),
        },
      },
    }),
    configureServer(server) {
      server.middlewares.use((request, _response, next) => {
        request.url = request.url?.replace(/^(\/zolva\/[^?#]*)\.htm(?=$|[?#])/, '$1.html')
        next()
      })
    },
    writeBundle({ dir = '.' }) {
      for (const name of renamed) {
        const built = join(dir, name + '.html')
        if (existsSync(built)) renameSync(built, join(dir, name + '.htm'))
      }
    },
  }
}

/**
 * Lets the entry page ask for the files of the page in its address at once, instead of after the client has started.
 * Every tab is another start, so this is time that everybody waits.
 */
export function earlyPages(pageTable: string): Plugin {
  return {
    name: 'early-pages',
    apply: 'build',
    enforce: 'post',
    transformIndexHtml: {
      order: 'post',
      handler(html, { bundle = {}, filename }) {
        if (basename(filename) !== 'go.html') return html
        const chunks = Object.values(bundle).filter((file) => file.type === 'chunk')
        const filesOf = (name: string): string[] => {
          const chunk = chunks.find(({ fileName }) => fileName === name)
          if (!chunk || chunk.isEntry) return []
          return [name, ...(chunk.viteMetadata?.importedCss ?? []), ...chunk.imports.flatMap(filesOf)]
        }
        const files: Record<string, string[]> = {}
        for (const [, path, module] of readFileSync(pageTable, 'utf8').matchAll(pageLine)) {
          const source = resolve(dirname(pageTable), module ?? '')
          const chunk = chunks.find(({ facadeModuleId }) => facadeModuleId === source)
          if (path && chunk) {
            files[path] = [...new Set(filesOf(chunk.fileName))].filter((file) => !html.includes(file))
          }
        }
        // Before the page's own scripts and style sheets, and after its character set.
        return html.replace('<script', () => `<script>${askEarly(files)}</script>\n    <script`)
      },
    },
  }
}

const pageLine = /'(\/\w+)': \(\) => import\('(.+?)'\)/g

/**
 * Style sheets hold up the first paint, as they would in the page itself. Firefox never asks again for a module that it
 * could not get as one.
 */
function askEarly(files: Record<string, string[]>): string {
  return `for (const href of ${JSON.stringify(files)}[location.hash.slice(1).split('?')[0]] ?? []) {
    const link = document.createElement('link')
    const script = navigator.userAgent.includes('Firefox') ? 'preload' : 'modulepreload'
    link.rel = href.endsWith('.css') ? 'stylesheet' : script
    link.as = 'script'
    link.crossOrigin = ''
    if (link.rel === 'stylesheet') link.setAttribute('blocking', 'render')
    link.href = href
    document.head.append(link)
  }`
}

/**
 * Asks the browser to compile the first chunk and the one of forms and grids while they arrive, beside the page's own
 * thread. Otherwise it stops for each function at its first call, and a list's first screen calls a great many.
 */
export function compiledEarly(): Plugin {
  return {
    name: 'compiled-early',
    apply: 'build',
    enforce: 'post',
    generateBundle: {
      order: 'post',
      handler(_options, bundle) {
        for (const file of Object.values(bundle)) {
          if (file.type !== 'chunk' || !file.moduleIds.some((id) => usedAtOnce.test(id))) continue
          file.code = `//# allFunctionsCalledOnLoad\n${file.code}`
        }
      },
    },
  }
}

const usedAtOnce = /\/web\/(main\/Root\.vue|components\/zolvatable\/ZolvaTable\.vue)$/

/** Gives every `import()` our own loader, `load-code.mjs`. */
export function importedWhole(): Plugin {
  return {
    name: 'imported-whole',
    apply: 'build',
    enforce: 'pre',
    config: () => ({
      build: {
        modulePreload: {
          polyfill: false,
          // Vite names no files for a module that needs itself alone.
          resolveDependencies: (file, needed, { hostType }) =>
            hostType === 'js' && !needed.length ? [file] : needed,
        },
      },
    }),
    load: {
      order: 'pre',
      handler: (id) => (id === vitesLoader ? readFileSync('scripts/load-code.mjs', 'utf8') : undefined),
    },
  }
}

const vitesLoader = '\0vite/preload-helper.js'

const worthCompressing = /\.(js|mjs|css|html?|svg|json|wasm)$/

/** Lays compressed copies beside the built files, so that the server never compresses while a user waits. */
export function compressed(): Plugin {
  return {
    name: 'compressed',
    apply: 'build',
    enforce: 'post',
    writeBundle: {
      sequential: true,
      order: 'post',
      handler({ dir = '.' }) {
        for (const entry of readdirSync(dir, { recursive: true, withFileTypes: true })) {
          const file = join(entry.parentPath, entry.name)
          if (!entry.isFile() || !worthCompressing.test(file)) continue
          const content = readFileSync(file)
          if (content.length < 1024) continue
          writeFileSync(file + '.gz', gzipSync(content))
          const quality = content.length > 500_000 ? 6 : 11
          writeFileSync(
            file + '.br',
            brotliCompressSync(content, { params: { [constants.BROTLI_PARAM_QUALITY]: quality } }),
          )
        }
      },
    },
  }
}

/** Every tab is another start of the client, so what all pages load stays small. */
export function watchFirstChunk(entry: string): Plugin {
  return {
    name: 'watch-first-chunk',
    apply: 'build',
    writeBundle: {
      sequential: true,
      order: 'post',
      handler({ dir = '.' }) {
        const size = firstChunk(dir, entry).reduce((sum, file) => sum + file.size, 0)
        if (size > limit)
          this.warn(`Every page loads ${size.toFixed(0)} KB, more than ${limit} KB: npm run size`)
      },
    },
  }
}
