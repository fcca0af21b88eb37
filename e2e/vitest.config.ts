import vue from '@vitejs/plugin-vue'
import { defineConfig } from 'vitest/config'
import { alias } from '../scripts/aliases.ts'

export default defineConfig({
  // For walks that read the tables of the client, such as what designers offer.
  resolve: { alias },
  plugins: [vue()],
  test: {
    include: ['e2e/*.test.ts'],
    globalSetup: 'e2e/prepare-servers.ts',
    // A log needs the failures alone; someone who waits likes to see that it goes on.
    reporters: [process.stdout.isTTY ? 'dot' : 'minimal'],
    silent: 'passed-only',
    // Files share what they import, and the browser.
    isolate: false,
    // Walks wait for what they need. These limits only end what hangs, also on a busy machine.
    testTimeout: 1_200_000,
    hookTimeout: 1_200_000,
    expect: { poll: { timeout: 60_000 } },
  },
})
