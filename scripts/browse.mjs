// Runs a program of e2e/ that drives a browser: node scripts/browse.mjs e2e/pictures.ts
import { build, install, needChromium, run } from './tools.mjs'

install()
build()
run(process.execPath, ['--import', 'tsx', ...process.argv.slice(2)], { CHROMIUM: needChromium() })
