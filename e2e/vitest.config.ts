import vue from '@vitejs/plugin-vue'
import { defineConfig } from 'vitest/config'
import { alias } from '../scripts/aliases.ts'

export default defineConfig({
  // For walks that read the tables of the client, such as what designers offer.
  resolve: { alias },
  plugins: [vue()],
  test: {
    include: ['e2e/**/*.test.ts'],
    reporters: ['dot'],
    silent: 'passed-only',
    testTimeout: 60_000,
    hookTimeout: 60_000,
    expect: { poll: { timeout: 10_000 } },
  },
})
