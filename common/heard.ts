import { readSentence, type Sentence } from './sentence'

/** What the server has said in pieces, by the finished text: so its reader gets it translated, whoever passes it on. */
const sentences = new Map<string, Sentence>()

/** Remembers how the server's message is made, and gives the reply back. */
export function hear<Reply>(reply: Reply): Reply {
  const { msg, said } = (reply ?? {}) as { msg?: unknown; said?: unknown }
  const sentence = readSentence(said)
  if (sentence && typeof msg === 'string') sentences.set(msg, sentence)
  return reply
}

export const heardSentence = (text: string): Sentence | undefined => sentences.get(text)
