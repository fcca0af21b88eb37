import { build, install, needChromium, run, runTogether } from './tools.mjs'

install()
await runTogether(['types', 'lint'])
run('npm', ['run', '--silent', 'unit'])
build()
run('npm', ['run', '--silent', 'walks'], { CHROMIUM: needChromium() })
