import { mkdtempSync, rmSync } from 'node:fs'
import { resolve } from 'node:path'
import { pathToFileURL } from 'node:url'
import { build } from 'vite'
import { TestServer } from './harness'

/**
 * Each file of walks starts a server of its own, which would spend most of its start on compiling modules and making up
 * the demo company. So both is done once for a run.
 */
export default async function prepareServers(): Promise<() => Promise<void>> {
  // Where it finds the database library, which can't be built in.
  const folder = mkdtempSync(resolve('node_modules/.server-'))
  await build({
    configFile: false,
    logLevel: 'warn',
    publicDir: false,
    plugins: [
      {
        name: 'modules know where their files lie',
        enforce: 'pre',
        transform: (code, id) =>
          id.includes('/node_modules/')
            ? undefined
            : code.replaceAll('import.meta.url', JSON.stringify(pathToFileURL(id).href)),
      },
    ],
    ssr: { noExternal: true, external: ['libsql'] },
    build: {
      ssr: 'server/main.ts',
      outDir: folder,
      target: 'node20',
      rolldownOptions: { output: { entryFileNames: 'server.mjs' } },
    },
  })
  process.env.BUILT_SERVER = resolve(folder, 'server.mjs')
  const server = new TestServer()
  await server.start()
  await server.stop()
  process.env.DEMO_DATA = server.file('')
  return async () => {
    await server.remove()
    rmSync(folder, { recursive: true })
  }
}
