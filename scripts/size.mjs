// Prints what every page of the web client, and the start of the phone app, loads before its own code.
import { firstChunk, limit } from './first-chunk.mjs'
import { build, install } from './tools.mjs'

install()
build()
for (const files of [firstChunk('dist', 'go.htm'), firstChunk('dist/shell', 'index.html')]) {
  const total = { file: `in all, of ${limit} KB`, size: files.reduce((sum, { size }) => sum + size, 0) }
  for (const { file, size } of [...files, total]) console.log(`${size.toFixed(1).padStart(7)} KB  ${file}`)
}
