/** Runs in a process of its own: gives the lines of two documents with what has changed between them. */
import { readFileSync, statSync } from 'node:fs'
import { refuse } from '../core/refusal'
import { answerReading, tooComplex } from '../files/reader-process'
import { differences, mostCharacters } from './differences'
import { readLines } from './read-text'

// The result is one page.
const largestFile = 200 * 1024 * 1024
const mostLines = 100_000
const longestLine = 100_000

const tooMuch = () => refuse(tooComplex)

function linesOf(path: string): string[] {
  if (statSync(path).size > largestFile) tooMuch()
  const lines = readLines(readFileSync(path))
  if (lines.length > mostLines || lines.some(({ length }) => length > longestLine)) tooMuch()
  return lines.reduce((sum, { length }) => sum + length, 0) > mostCharacters ? tooMuch() : lines
}

await answerReading(([before = '', after = '']) => differences(linesOf(before), linesOf(after)))
