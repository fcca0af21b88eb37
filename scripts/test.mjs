import { install, needChromium, run, runTogether } from './tools.mjs'

install()
const checks = runTogether(['types:clients', 'types:others', 'lint', 'build', 'unit'])
// Where it has to be installed, that takes no time of its own.
const CHROMIUM = needChromium()
await checks
run('npm', ['run', '--silent', 'walks'], { CHROMIUM })
