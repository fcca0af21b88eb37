/*
 * Loads both Vite configurations as for the development server and asks Vite itself which files it
 * would hand out: sources of the clients, but no data, Git files or server code.
 */
import { resolve } from 'node:path'
import { isFileServingAllowed, resolveConfig } from 'vite'
import { expect, it } from 'vitest'

it.each(['vite.config.ts', 'shell/vite.config.ts'])(
  'serves only what clients are made of by %s',
  async (file) => {
    const config = await resolveConfig({ configFile: file }, 'serve')
    const served = (path: string) => isFileServingAllowed(config, `/@fs/${resolve(path)}`)
    const sources = ['web/go.html', 'shell/index.html', 'common/dates.ts', 'node_modules/vue/package.json']
    expect(sources.filter(served)).toEqual(sources)
    const others = ['data/platform.db', 'loans/data/first-passwords.txt', '.git/config', 'server/main.ts']
    expect(others.filter(served)).toEqual([])
  },
)
