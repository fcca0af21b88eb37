import { rmSync } from 'node:fs'
import './tools.mjs'

const folder = process.env.DATA_DIR || 'data'
rmSync(folder, { recursive: true, force: true })
console.log(`${folder} 已清空，下次启动时重新建立演示公司`)
