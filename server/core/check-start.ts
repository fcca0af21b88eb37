import { once } from 'node:events'
import { createServer } from 'node:net'
import { lockFolder } from './folder-lock'
import { readSettings } from './settings'
import { reasonOf } from './start-failure'

// Run by scripts/start.mjs before it installs and builds: says what would keep a server from starting, or nothing.
try {
  const { dataFolder, port, host } = readSettings(process.env)
  lockFolder(dataFolder, port)
  const server = createServer().listen(port, host)
  await once(server, 'listening')
  server.close()
} catch (error) {
  // With the packages of an earlier version this may fail for reasons that installing mends.
  const reason = reasonOf(error)
  if (reason) console.info(reason)
}
