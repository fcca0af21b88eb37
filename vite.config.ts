import { availableParallelism } from 'node:os'
import vue from '@vitejs/plugin-vue'
import { defineConfig } from 'vitest/config'
import { alias, development } from './scripts/aliases.ts'
import { iconSheets } from './scripts/icon-sheets.ts'
import { packageFiles } from './scripts/package-files.ts'
import { pageChunks } from './scripts/page-chunks.ts'
import { regionMapFiles } from './scripts/region-maps.ts'
import {
  compiledEarly,
  compressed,
  earlyPages,
  entryPages,
  importedWhole,
  watchFirstChunk,
} from './scripts/vite-plugins.ts'

/** What the PDF viewer needs beside its script: character maps and fonts that documents do not bring along. */
const pdfFolders = ['cmaps', 'standard_fonts', 'wasm', 'iccs']

const { HOST: host, PORT: port = '8080', SERVER_PORT: serverPort, SHELL_PORT: shellPort } = process.env

export default defineConfig(({ command }) => ({
  root: 'web',
  // The client runs below any path; in development it lives where it does when deployed.
  base: command === 'build' ? './' : '/zolva/',
  resolve: { alias },
  plugins: [
    vue(),
    iconSheets(),
    packageFiles(Object.fromEntries(pdfFolders.map((name) => ['pdf/web/' + name, 'pdfjs-dist/' + name]))),
    regionMapFiles(),
    entryPages(['go', 'iconfont/iconset', 'pdf/web/viewer']),
    earlyPages('web/main/pages.ts'),
    importedWhole(),
    compiledEarly(),
    compressed(),
    watchFirstChunk('go.htm'),
  ],
  build: {
    outDir: `../${process.env.BUILD_DIR || 'dist'}`,
    emptyOutDir: true,
    target: 'es2022',
    rolldownOptions: {
      checks: { pluginTimings: false },
      preserveEntrySignatures: 'allow-extension',
      output: { codeSplitting: { groups: [pageChunks()] } },
    },
    // The code editor, which only designers load, has 4 MB.
    chunkSizeWarningLimit: 4200,
  },
  server: {
    ...development,
    host: host || '127.0.0.1',
    port: Number(port),
    // Everything but the client itself. The server sees the address that the browser asked for.
    proxy: {
      // With the connection that its live reload keeps.
      '^/shell/': { target: `http://127.0.0.1:${shellPort}`, changeOrigin: false, ws: true },
      '^/(?!zolva/(?!settings\\.js|img/screenimg/))': {
        target: `http://127.0.0.1:${serverPort}`,
        changeOrigin: false,
      },
    },
  },
  test: {
    root: '.',
    // These limits only end what hangs, also on a busy machine.
    testTimeout: 600_000,
    hookTimeout: 600_000,
    // A single worker would get all files at once, and they would share their mocks.
    maxWorkers: Math.max(2, availableParallelism() - 1),
    setupFiles: ['scripts/patient-waits.ts'],
    expect: { poll: { timeout: 60_000 } },
    // A log needs the failures alone; someone who waits likes to see that it goes on.
    reporters: [process.stdout.isTTY ? 'dot' : 'minimal'],
    silent: 'passed-only',
    projects: [
      {
        extends: true,
        test: {
          name: 'common and clients',
          include: ['{common,web,shell}/**/*.test.ts'],
          // A new process for each file would spend most of its time on reading libraries. Each file still has its
          // own modules.
          pool: 'vmForks',
          // What these modules leave behind goes with the process.
          vmMemoryLimit: '1GB',
          // There, packages for CommonJS can't hand out their ES modules.
          execArgv: ['--no-experimental-require-module'],
          setupFiles: ['scripts/apart.ts'],
        },
      },
      {
        extends: true,
        test: {
          name: 'server',
          include: ['{server,scripts,e2e/without-browser}/**/*.test.ts'],
          globalSetup: 'server/testing-setup.ts',
        },
      },
    ],
  },
}))
