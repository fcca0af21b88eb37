import { askUser, closeQuestion } from './ask-user'

/** What would go with a page. */
export interface Loss {
  /** "work" is under way: it may be done in a moment. */
  what: 'work' | 'record' | 'files' | 'entries'
  /** Runs when the user lets go of it. */
  drop?: () => void
  /** Whether work that is under way no more has failed: its page stays, because there is something to read. */
  hasFailed?: () => Promise<boolean>
}

/** What would go by now. Nothing when a page has to stay. */
export type FindLosses = () => Promise<Loss[] | undefined>

const step = 250
/** Work gets some seconds before the user is asked: whoever is asked too early may do it again. */
const patience = 10_000

/** Asks once, and names all that would be lost, for as long as it would. */
export async function mayLose(find: FindLosses): Promise<boolean> {
  let losses = await find()
  let rest = patience
  while (losses?.length) {
    const isWaiting = rest > 0 && losses.every(({ what }) => what === 'work')
    const answer = isWaiting ? undefined : await answerAbout(losses, find)
    if (answer !== undefined) return answer
    if (isWaiting) await pause()
    rest -= step
    const before: Loss[] = losses
    losses = await find()
    if (!losses?.some(({ what }) => what === 'work') && (await haveFailed(before))) return false
  }
  return losses !== undefined
}

const pause = () => new Promise((later) => setTimeout(later, step))

async function haveFailed(losses: Loss[]): Promise<boolean> {
  return (await Promise.all(losses.map(({ hasFailed }) => hasFailed?.()))).includes(true)
}

/** No answer when the question is about something else by now. */
async function answerAbout(losses: Loss[], find: FindLosses): Promise<boolean | undefined> {
  const question = questionAbout(losses)
  const asked = askUser(question)
  for (;;) {
    const answer = await Promise.race([asked, pause().then(find)])
    if (answer === true) for (const { drop } of losses) drop?.()
    if (typeof answer === 'boolean') return answer
    if (questionAbout(answer ?? []) === question) continue
    closeQuestion()
    return undefined
  }
}

function questionAbout(losses: Loss[]): string {
  const lost = new Set(losses.map(({ what }) => what))
  if (lost.has('files'))
    return lost.size > 1 ? '单据未保存，还有文件没有上传，是否关闭?' : '还有文件没有上传，是否关闭?'
  if (lost.has('work')) return '保存或提交还没有完成，是否关闭?'
  if (lost.has('record')) return '单据未保存，是否关闭?'
  return lost.size ? '数据未保存，确认关闭吗？' : ''
}
