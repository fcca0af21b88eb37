/** What stands in a sentence: names, figures, other sentences, or several of them in a row. */
export type Part = string | number | Sentence | readonly Part[]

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
      return part instanceof Sentence ? part.in(translate) : part.map(read).join(translate('、'))
    }
    return translate(this.text).replace(/\{(\d+)\}/g, (place, index: string) => {
      const part = this.parts[Number(index)]
      return part === undefined ? place : read(part)
    })
  }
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

/** What somebody reads, as it came as JSON. */
export const readWords = (sent: unknown): Words => readSentence(sent) ?? String(sent ?? '')

function readPart(sent: unknown): Part {
  if (typeof sent === 'string' || typeof sent === 'number') return sent
  return Array.isArray(sent) ? sent.map(readPart) : (readSentence(sent) ?? '')
}
