import { build, install, startNode } from './tools.mjs'

install()
build()
startNode(['--import', 'tsx', 'server/main.ts'])
