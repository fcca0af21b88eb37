/** `JSON.parse` takes seconds over megabytes of small values; here it gets them a few at a time. */
import { yieldToOthers } from './pace'
import { refuse } from './refusal'

/** A text up to this length is parsed in one go. */
export const shortText = 128 * 1024
const pieceSize = shortText / 2

// More than any table that a page sends. Beyond these, merely holding or storing the result keeps everybody waiting.
const mostValues = 6_000_000
const mostContainers = 500_000
const mostKeys = 20_000
const deepest = 32

const leadingKey = /^\s*("(?:[^"\\]|\\.){0,1000}")\s*:/

/** Parses strict JSON of any length while other requests go on. `parse` is given the pieces. */
export async function parseLongJson(
  sent: string,
  parse: (text: string) => unknown = JSON.parse,
  depth = 0,
): Promise<unknown> {
  const text = sent.trim()
  const isList = text.startsWith('[') && text.endsWith(']')
  const isRecord = text.startsWith('{') && text.endsWith('}')
  if (text.length <= shortText || !/^["[{]/.test(text)) return parse(text)
  if (text.startsWith('"')) return parseLongText(text, parse)
  if (!isList && !isRecord) throw new SyntaxError('Unclosed JSON')
  if (depth > deepest) tooLarge()

  const list: unknown[] = []
  const entries: [string, unknown][] = []
  const runs = await cutMembers(text.slice(1, -1))
  for (const run of runs) {
    if (!run.trim()) {
      if (runs.length > 1) throw new SyntaxError('A comma too many in JSON')
    } else if (isList) {
      if (run.length > shortText) list.push(await parseLongJson(run, parse, depth + 1))
      else for (const value of parse(`[${run}]`) as unknown[]) list.push(value)
    } else if (run.length > shortText) {
      const [start = '', key = ''] = leadingKey.exec(run) ?? []
      const names = Object.keys(parse(`{${key}:0}`) as object)
      const value = await parseLongJson(run.slice(start.length), parse, depth + 1)
      for (const name of names) entries.push([name, value])
    } else if (entries.push(...Object.entries(parse(`{${run}}`) as object)) > mostKeys) tooLarge()
    await yieldToOthers()
  }
  return isList ? list : Object.fromEntries(entries)
}

async function parseLongText(text: string, parse: (text: string) => unknown): Promise<string> {
  const pieces: unknown[] = []
  for (let [start, last] = [1, text.length - 1]; start < last;) {
    let end = Math.min(start + shortText, last)
    while (end < last && isWithinLetter(text, start, end)) end++
    pieces.push(parse(`"${text.slice(start, end)}${end === last ? text.slice(last) : '"'}`))
    start = end
    await yieldToOthers()
  }
  return pieces.join('')
}

/** Whether a letter goes on here that is written as "\n" or "\u4e00". */
function isWithinLetter(text: string, start: number, at: number): boolean {
  const [code = ''] = /u[\da-f]{0,3}$/i.exec(text.slice(at - 4, at)) ?? []
  return [at, at - code.length].some((end) => {
    let first = end
    while (first > start && text[first - 1] === '\\') first--
    return (end - first) % 2 === 1
  })
}

/** Cuts what stands between two brackets at its own commas: into short runs of members, and long single members. */
async function cutMembers(text: string): Promise<string[]> {
  const scan: Scan = { at: 0, depth: 0, inString: false, values: 0, containers: 0, member: 0, cuts: [0] }
  while (scan.at < text.length) {
    scanPiece(text, scan)
    if (scan.values > mostValues || scan.containers > mostContainers) tooLarge()
    await yieldToOthers()
  }
  endMember(scan, text.length + 1, true)
  return scan.cuts.slice(1).map((next, index) => text.slice(scan.cuts[index], next - 1))
}

interface Scan {
  at: number
  depth: number
  inString: boolean
  values: number
  containers: number
  /** Where the member begins that is being read. */
  member: number
  /** Where the runs begin. */
  cuts: number[]
}

function scanPiece(text: string, scan: Scan): void {
  const end = Math.min(text.length, scan.at + pieceSize)
  while (scan.at < end) {
    const character = text[scan.at++]
    if (character === '"') scan.inString = !scan.inString
    else if (scan.inString) {
      if (character === '\\') scan.at++
    } else if (character === '[' || character === '{') {
      scan.depth++
      scan.containers++
    } else if (character === ']' || character === '}') scan.depth--
    else if (character === ',') {
      scan.values++
      if (!scan.depth) endMember(scan, scan.at, false)
    }
  }
}

function endMember(scan: Scan, next: number, isLast: boolean): void {
  const run = scan.cuts.at(-1) ?? 0
  if (next - scan.member > pieceSize && scan.member > run) scan.cuts.push(scan.member)
  if (next - run > pieceSize || isLast) scan.cuts.push(next)
  scan.member = next
}

function tooLarge(): never {
  return refuse('请求内容太大')
}
