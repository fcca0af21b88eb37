/** The process that `reader-process.ts` starts: gets a mail and answers with what is in it. */
import { parseMail, type ParsedMail } from './parse'
import type { Answer, Question } from './reader-process'

let current: Question | undefined

/** Once for each mail: a second answer would pass for that of the next. */
function answer(question: Question | undefined, mail?: ParsedMail): void {
  if (!question || question !== current) return
  current = undefined
  process.send?.({ mail } satisfies Answer)
}

process.on('message', (question: Question) => {
  current = question
  parseMail(question.source, question.folder).then(
    (mail) => {
      answer(question, mail)
    },
    () => {
      answer(question)
    },
  )
})
// What fails beside the parser's own way of telling so.
process.on('uncaughtException', () => {
  answer(current)
})
