// The grid alone, built as in the client: `npm run bench:grid` serves it at /grid.html for whatever measures it.
import vue from '@vitejs/plugin-vue'
import { defineConfig } from 'vite'
import { alias } from '../../scripts/aliases.ts'
import { compiledEarly } from '../../scripts/vite-plugins.ts'

export default defineConfig({
  base: './',
  publicDir: '../../web/public',
  resolve: { alias },
  plugins: [vue(), compiledEarly()],
  build: {
    target: 'es2022',
    rolldownOptions: { input: 'e2e/bench/grid.html' },
    chunkSizeWarningLimit: 5000,
  },
})
