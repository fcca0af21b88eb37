import { readFileSync } from 'node:fs'
import vue from '@vitejs/plugin-vue'
import { defineConfig } from 'vite'
import { alias, development } from '../scripts/aliases.ts'
import { compressed, importedWhole, watchFirstChunk } from '../scripts/vite-plugins.ts'
import { vantStyles } from './vant-styles.ts'

const { version } = JSON.parse(readFileSync('package.json', 'utf8')) as { version: string }

/** The phone app's browser build. It runs below any path; the local server has it at /shell/. */
export default defineConfig(({ command }) => ({
  root: 'shell',
  // Not the web client's, which is served at the same time.
  cacheDir: '../node_modules/.vite/shell',
  base: command === 'build' ? './' : '/shell/',
  resolve: { alias },
  plugins: [vue(), vantStyles(), importedWhole(), compressed(), watchFirstChunk('index.html')],
  define: { 'import.meta.env.APP_VERSION': JSON.stringify(version) },
  build: {
    outDir: `../${process.env.BUILD_DIR || 'dist'}/shell`,
    emptyOutDir: true,
    target: 'es2022',
    rolldownOptions: { checks: { pluginTimings: false, ineffectiveChunkOptimization: false } },
  },
  server: {
    ...development,
    // The web client's server stands in front of it.
    host: '127.0.0.1',
    port: Number(process.env.SHELL_PORT),
  },
}))
