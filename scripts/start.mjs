import { spawnSync } from 'node:child_process'
import { existsSync } from 'node:fs'
import { build, install, startNode, stop } from './tools.mjs'

const { COMPANY_DIR: company } = process.env
// Before the lock makes its data folder there.
if (company && !existsSync(company)) stop(`There is no folder ${company}`)
lookFirst()
install()
build()
startNode(['--import', 'tsx', 'server/main.ts'])

/** Nothing is touched for a server that can't start. Before the first installation this finds nothing. */
function lookFirst() {
  const { stdout } = spawnSync(process.execPath, ['--import', 'tsx', 'server/core/check-start.ts'], {
    encoding: 'utf8',
  })
  if (stdout) stop(stdout.trim())
}
