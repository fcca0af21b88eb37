// All widgets on one page, to be looked at: `npm run gallery`.
import vue from '@vitejs/plugin-vue'
import { defineConfig } from 'vite'
import { alias } from '../../scripts/aliases.ts'
import { iconSheets } from '../../scripts/icon-sheets.ts'
import { regionMapFiles } from '../../scripts/region-maps.ts'
import { compiledEarly } from '../../scripts/vite-plugins.ts'

/**
 * `root` counts from the folder in which the command runs, `publicDir` and `cacheDir` count from
 * `root`, hence their `../../`. With `strictPort` a port in use ends the start instead of leading
 * to the next one.
 */
export default defineConfig({
  root: 'e2e/gallery',
  publicDir: '../../web/public',
  cacheDir: process.env.CACHE_DIR ?? '../../node_modules/.vite-gallery',
  resolve: { alias },
  plugins: [vue(), iconSheets(), regionMapFiles(), compiledEarly()],
  server: { host: '127.0.0.1', port: Number(process.env.PORT ?? 8090), strictPort: true, hmr: false },
})
