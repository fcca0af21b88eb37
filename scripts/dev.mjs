import { install, startNode } from './tools.mjs'

install()
const port = process.env.PORT ?? '8080'
const serverPort = String(Number(port) + 1)
startNode(['--import', 'tsx', '--watch', '--watch-preserve-output', 'server/main.ts'], {
  PORT: serverPort,
  PAGE_PORT: port,
})
// Some addresses run to tens of kilobytes, so the proxy in front of the server takes them too.
startNode(['--max-http-header-size=262144', 'node_modules/vite/bin/vite.js'], {
  PORT: port,
  SERVER_PORT: serverPort,
})
