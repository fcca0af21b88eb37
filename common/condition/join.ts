import { Fault } from '../fault'
import { say } from '../sentence'

/** What narrows a list, as condition texts of the server's language. */
export interface ConditionParts {
  /** What the opener of the form locked; nothing widens it. */
  lock?: string | undefined
  /** A script's own lock. */
  lockwhere?: string | undefined
  /** What the user filters by. A leading "or" joins it to the script's lock. */
  where?: string | undefined
}

interface Part {
  /** The leading "and" or "or", in small letters. */
  connector: string
  /** The text behind it, letter for letter. */
  body: string
  /** The text holds an "or" outside brackets. */
  open: boolean
}

// Numbers and fields in braces stand apart from words, because "1or" and "or{a}" each hold a connector.
const tokens = /'[^']*'|[()']|\{[^{}()']*\}|\d+(?:\.\d+)?|[\p{L}_$@#][\p{L}\p{N}_$@#.]*/gu

/**
 * One condition that holds where all parts hold. Only quotes and brackets are read, so that every server's dialect
 * passes. A part whose quotes or brackets don't match is an error: it would change the meaning of the others.
 */
export function joinConditions({ lock, lockwhere, where }: ConditionParts): string {
  const [opener, own, asked] = [readPart(lock), readPart(lockwhere), readPart(where)]
  const parts =
    asked.connector === 'or' && asked.body && own.body
      ? [opener, { ...own, body: `${own.body} or ${asked.body}`, open: true }]
      : [opener, own, asked]
  const texts = parts.filter(({ body }) => body).map(({ body, open }) => (open ? `(${body})` : body))
  return texts.includes('false') ? 'false' : texts.join(' and ')
}

function readPart(given: string | undefined): Part {
  const text = given?.trim() ?? ''
  const connector = /^(and|or)(?![\p{L}\p{N}_$@#.])/iu.exec(text)?.[0] ?? ''
  const body = text.slice(connector.length).trim()
  return { connector: connector.toLowerCase(), body, open: hasOpenOr(body) }
}

function hasOpenOr(text: string): boolean {
  let depth = 0
  let found = false
  for (const [token] of text.matchAll(tokens)) {
    if (token === '(') depth++
    if (token === ')') depth--
    if (token === "'" || depth < 0) throw unmatched(text)
    if (depth === 0 && token.toLowerCase() === 'or') found = true
  }
  if (depth) throw unmatched(text)
  return found
}

function unmatched(text: string): Fault {
  return new Fault(say`查询条件的括号或引号不匹配: ${text}`)
}
