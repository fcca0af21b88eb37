import { readSentence, Sentence, type Words } from './sentence'

/** What the server has said in pieces, by the finished text: so its reader gets it translated, whoever passes it on. */
const sentences = new Map<string, Sentence>()

/** Remembers how the sentences of a reply are made, those of its rows as well as its message, and gives the reply back. */
export function hear<Reply>(reply: Reply): Reply {
  const { said } = (reply ?? {}) as { said?: unknown }
  for (const one of [said].flat()) {
    const sentence = readSentence(one)
    if (sentence) sentences.set(String(sentence), sentence)
  }
  return reply
}

/** A text for those who only take such: its reader gets it translated, too. */
export function asText(words: Words): string {
  const text = String(words)
  if (words instanceof Sentence) sentences.set(text, words)
  return text
}

export const heardSentence = (text: string): Sentence | undefined => sentences.get(text)

/**
 * Words as somebody reads them who has a table of translations; without one there they stay as they are. Where one Chinese
 * text means several things, `context` tells which: the table has "撤销@drawing" beside "撤销".
 */
export function translated(
  words: Words,
  translationOf: (text: string) => string | undefined,
  context = '',
): string {
  const translate = (text: string) => translationOf(text) || text
  const inContext = context && translationOf(`${String(words)}@${context}`)
  if (inContext) return inContext
  const sentence = typeof words === 'string' ? heardSentence(words) : words
  return sentence ? sentence.in(translate) : translate(String(words))
}
