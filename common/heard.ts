import { readSentence, Sentence, type Words } from './sentence'

/** What the server has said in pieces, by the finished text: so its reader gets it translated, whoever passes it on. */
const sentences = new Map<string, Sentence>()

/** Remembers how the server's message is made, and gives the reply back. */
export function hear<Reply>(reply: Reply): Reply {
  const { msg, said } = (reply ?? {}) as { msg?: unknown; said?: unknown }
  const sentence = readSentence(said)
  if (sentence && typeof msg === 'string') sentences.set(msg, sentence)
  return reply
}

/** A text for those who only take such: its reader gets it translated, too. */
export function asText(words: Words): string {
  const text = String(words)
  if (words instanceof Sentence) sentences.set(text, words)
  return text
}

export const heardSentence = (text: string): Sentence | undefined => sentences.get(text)
