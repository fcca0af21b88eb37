// Builds the web client and the phone app, whether their sources have changed or not.
import { rmSync } from 'node:fs'
import { build } from './tools.mjs'

rmSync('dist/.built', { force: true })
build()
