/*
 * Installs and builds first, then runs the benchmark with Chromium.
 */
import { build, install, needChromium, run } from './tools.mjs'

install()
build()
run(process.execPath, ['--import', 'tsx', 'e2e/bench/bench.ts'], { CHROMIUM: needChromium() })
