import { shortened } from './shortened'

/** What stands in a sentence: names, figures, other sentences, or several of them in a row. */
export type Part = string | number | Sentence | Typed | readonly Part[]

/** What people have written, and their names: no translation knows what they mean. */
export interface Typed {
  readonly typed: string
}

/** Lets a sentence quote somebody. Titles, choices and states are the system's own words, and need no such mark. */
export const typed = (text: string): Typed => ({ typed: text })

/** What somebody reads: a fixed text, or one with parts. */
export type Words = string | Sentence

/**
 * "“{0}”不能为空" with the name that stands in it. The text can be translated and its parts too, so a sentence travels in
 * pieces and is put together for its reader. Whoever knows only texts gets it as it is written.
 */
export class Sentence {
  constructor(
    readonly text: string,
    readonly parts: readonly Part[],
  ) {}

  toString(): string {
    return this.in((text) => text)
  }

  /** As it reads when each text is put through `translate`. */
  in(translate: (text: string) => string): string {
    const read = (part: Part): string => {
      if (typeof part === 'string') return translate(part)
      if (typeof part === 'number') return String(part)
      if (part instanceof Sentence) return part.in(translate)
      return 'typed' in part ? part.typed : part.map(read).join(translate('、'))
    }
    return translate(this.text).replace(/\{(\d+)\}/g, (place, index: string) => {
      const part = this.parts[Number(index)]
      return part === undefined ? place : read(part)
    })
  }
}

/**
 * At most so many characters: what people have written in a sentence gives way, so that it can still be translated. Only
 * one whose own words are too long becomes a cut text.
 */
export function shortWords(words: Words, most: number): Words {
  const text = String(words)
  if (text.length <= most) return words
  if (typeof words === 'string') return shortened(text, most)
  const quotes = quotesIn(words)
  const longest = Math.max(0, ...quotes.map(({ typed }) => typed.length))
  const left = longest - (text.length - most) - 1
  const cut = (part: Part): Part => {
    if (typeof part !== 'object') return part
    if (part instanceof Sentence) return new Sentence(part.text, part.parts.map(cut))
    return 'typed' in part ? typed(shortened(part.typed, left)) : part.map(cut)
  }
  return left > 0 ? new Sentence(words.text, words.parts.map(cut)) : shortened(text, most)
}

function quotesIn(part: Part): Typed[] {
  if (typeof part !== 'object') return []
  if (part instanceof Sentence) return part.parts.flatMap(quotesIn)
  return 'typed' in part ? [part] : part.flatMap(quotesIn)
}

/** For pages that draw markup: what stands in a sentence is text, and only its own words may have some. */
export function asMarkup<Found extends Part>(part: Found): Found
export function asMarkup(part: Part): Part {
  if (typeof part === 'number') return part
  if (typeof part === 'string') return part.replaceAll('&', '&amp;').replaceAll('<', '&lt;')
  if (part instanceof Sentence) return new Sentence(part.text, part.parts.map(asMarkup))
  return 'typed' in part ? typed(asMarkup(part.typed)) : part.map(asMarkup)
}

/** Writes a sentence as one writes a text: say`“${title}”不能为空`. */
export const say = ([first = '', ...rest]: TemplateStringsArray, ...parts: Part[]): Sentence =>
  new Sentence(first + rest.map((text, index) => `{${index}}${text}`).join(''), parts)

/** A sentence that came as JSON, or nothing when it isn't one. */
export function readSentence(sent: unknown): Sentence | undefined {
  if (typeof sent !== 'object' || sent === null) return undefined
  const { text, parts } = sent as Partial<Sentence>
  return typeof text === 'string' && Array.isArray(parts)
    ? new Sentence(text, (parts as unknown[]).map(readPart))
    : undefined
}

/** What somebody reads, as it came from elsewhere: on the way a sentence is a plain record. */
export const readWords = (sent: unknown): Words => readSentence(sent) ?? String(sent ?? '')

function readPart(sent: unknown): Part {
  if (typeof sent === 'string' || typeof sent === 'number') return sent
  if (Array.isArray(sent)) return sent.map(readPart)
  return isTyped(sent) ? sent : (readSentence(sent) ?? '')
}

const isTyped = (sent: unknown): sent is Typed => typeof (sent as Partial<Typed> | null)?.typed === 'string'
