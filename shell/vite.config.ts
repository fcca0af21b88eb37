import { readFileSync } from 'node:fs'
import vue from '@vitejs/plugin-vue'
import { defineConfig } from 'vite'
import { alias } from '../scripts/aliases.ts'
import { compressed, watchFirstChunk } from '../scripts/vite-plugins.ts'
import { vantStyles } from './vant-styles.ts'

const serverPort = process.env.SERVER_PORT ?? '8081'

const { version } = JSON.parse(readFileSync('package.json', 'utf8')) as { version: string }

/** The phone app's browser build. It runs below any path; the local server has it at /shell/. */
export default defineConfig(({ command }) => ({
  root: 'shell',
  base: command === 'build' ? './' : '/shell/',
  resolve: { alias },
  plugins: [vue(), vantStyles(), compressed(), watchFirstChunk('index.html')],
  define: { 'import.meta.env.APP_VERSION': JSON.stringify(version) },
  build: {
    outDir: '../dist/shell',
    emptyOutDir: true,
    target: 'es2022',
    modulePreload: { polyfill: false },
    rolldownOptions: { checks: { pluginTimings: false, ineffectiveChunkOptimization: false } },
  },
  server: {
    host: '127.0.0.1',
    port: Number(process.env.PORT ?? 8090),
    strictPort: true,
    // Everything but the app itself.
    proxy: { '^/(?!shell/)': { target: `http://127.0.0.1:${serverPort}`, changeOrigin: false } },
  },
}))
