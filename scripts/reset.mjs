import { rmSync } from 'node:fs'
import { join } from 'node:path'
import './tools.mjs'

// The encoding key stays: other programs share it. Nothing else in the folder is touched.
const folder = process.env.DATA_DIR || 'data'
for (const name of ['platform.db', 'platform.db-wal', 'platform.db-shm', 'connections', 'files', 'outbox']) {
  rmSync(join(folder, name), { recursive: true, force: true })
}
console.log(`${folder} 已清空，下次启动时重新建立演示公司`)
