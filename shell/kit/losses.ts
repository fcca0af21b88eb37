import { askUser } from './ask-user'

/** What would go with a page. */
export interface Loss {
  what: 'record' | 'files' | 'entries'
  /** Runs when the user lets go of it. */
  drop?: () => void
}

/** Asks once, and names all that would be lost. */
export async function mayLose(losses: Loss[]): Promise<boolean> {
  if (!losses.length) return true
  const mayIt = await askUser(questionAbout(new Set(losses.map(({ what }) => what))))
  if (mayIt) for (const { drop } of losses) drop?.()
  return mayIt
}

function questionAbout(lost: Set<Loss['what']>): string {
  if (!lost.has('files')) return lost.has('record') ? '单据未保存，是否关闭?' : '数据未保存，确认关闭吗？'
  return lost.size > 1 ? '单据未保存，还有文件没有上传，是否关闭?' : '还有文件没有上传，是否关闭?'
}
