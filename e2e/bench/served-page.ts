/*
 * Builds a page into a folder of its own, serves it from there, hands its address to a callback
 * and clears up afterwards. Build and preview share one config, so the server finds what was just
 * written.
 */
import { rmSync } from 'node:fs'
import { resolve } from 'node:path'
import vue from '@vitejs/plugin-vue'
import { build, preview, type InlineConfig } from 'vite'
import { alias } from '../../scripts/aliases.ts'
import { compiledEarly } from '../../scripts/vite-plugins.ts'

/** Builds one of the pages beside this file as the client is built, and serves it while it is measured. */
export async function withPage(name: string, measure: (address: string) => Promise<void>): Promise<void> {
  const outDir = resolve('dist/bench-page')
  const config: InlineConfig = {
    configFile: false,
    logLevel: 'error',
    root: resolve('e2e/bench'),
    base: './',
    publicDir: false,
    resolve: { alias },
    plugins: [vue(), compiledEarly()],
    build: { outDir, emptyOutDir: true, rollupOptions: { input: resolve(`e2e/bench/${name}`) } },
    preview: { host: '127.0.0.1', port: 0 },
  }
  await build(config)
  const server = await preview(config)
  try {
    // Port 0 lets the system choose, so the address is known only once the server runs.
    await measure(`${server.resolvedUrls?.local[0] ?? ''}${name}`)
  } finally {
    // Also after a failed measurement, whose error still reaches the caller.
    await server.close()
    rmSync(outDir, { recursive: true })
  }
}
