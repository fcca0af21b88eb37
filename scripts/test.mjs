import { install, needChromium, run, runTogether } from './tools.mjs'

install()
await runTogether(['types', 'lint', 'build'])
run('npm', ['run', '--silent', 'unit'])
run('npm', ['run', '--silent', 'walks'], { CHROMIUM: needChromium() })
