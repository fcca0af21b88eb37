// Prints what every page loads before its own code: the entry page's scripts and styles, compressed.
import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { gzipSync } from 'node:zlib'
import { build, install } from './tools.mjs'

install()
build()
const page = readFileSync('dist/go.htm', 'utf8')
const files = [...page.matchAll(/(?:src|href)="(\.\/assets\/[^"]+)"/g)].map(([, file]) => file)
let total = 0
for (const file of files) {
  const size = gzipSync(readFileSync(join('dist', file))).length / 1000
  total += size
  console.log(`${size.toFixed(1).padStart(7)} KB  ${file}`)
}
console.log(`${total.toFixed(1).padStart(7)} KB  in all, of 150 KB`)
