import { spawnSync } from 'node:child_process'
import { existsSync } from 'node:fs'
import { join } from 'node:path'
import { build, copyClient, dataFolder, install, startNode, stop } from './tools.mjs'

const { COMPANY_DIR: company, CLIENT_DIR: client = join(dataFolder(), 'client') } = process.env
if (company && !existsSync(company)) stop(`There is no folder ${company}`)
lookFirst()
install()
build()
if (!process.env.CLIENT_DIR) copyClient(client)
startNode(['--import', 'tsx', 'server/main.ts'], { CLIENT_DIR: client })

/** Nothing is touched for a server that can't start. Before the first installation this finds nothing. */
function lookFirst() {
  const { stdout } = spawnSync(process.execPath, ['--import', 'tsx', 'server/core/check-start.ts'], {
    encoding: 'utf8',
  })
  if (stdout) stop(stdout.trim())
}
