import vue from '@vitejs/plugin-vue'
import { defineConfig } from 'vitest/config'

export default defineConfig({
  root: 'web',
  base: './',
  plugins: [vue()],
  test: {
    root: '.',
    include: ['{common,web,server,scripts}/**/*.test.ts'],
  },
})
