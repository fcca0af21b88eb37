import { install, startNode } from './tools.mjs'

install()
// One address for all: the web client's server stands in front and hands on what is the phone app's or the platform's.
const { HOST: host = '', PORT: port = '8080' } = process.env
const [serverPort, shellPort] = [1, 2].map((step) => String(Number(port) + step))
const behind = { SERVER_PORT: serverPort, SHELL_PORT: shellPort }

startNode(['--import', 'tsx', '--watch', '--watch-preserve-output', 'server/main.ts'], {
  HOST: '127.0.0.1',
  PORT: serverPort,
  PAGE_HOST: host,
  PAGE_PORT: port,
})
// Some addresses run to tens of kilobytes, so the proxy in front of the server takes them too.
const vite = ['--max-http-header-size=262144', 'node_modules/vite/bin/vite.js', '--clearScreen', 'false']
startNode([...vite, '--logLevel', 'warn', '--config', 'shell/vite.config.ts'], behind)
startNode(vite, { PORT: port, ...behind })
