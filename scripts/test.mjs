import { build, install, needChromium, run } from './tools.mjs'

install()
run('npm', ['run', '--silent', 'types'])
run('npm', ['run', '--silent', 'lint'])
run('npm', ['run', '--silent', 'unit'])
build()
run('npm', ['run', '--silent', 'walks'], { CHROMIUM: needChromium() })
