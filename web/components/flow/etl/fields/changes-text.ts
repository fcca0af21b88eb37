/*
 * Turns the changes of a source into text for the user, one translated line for each kind that has
 * entries, and an empty text without changes.
 */
import type { SourceChanges } from '@common/etl/source-changes'
import { say } from '@common/sentence'
import { getLang } from '@/lib/translation'

/** One line for each kind of change. */
export function changesText(changes: SourceChanges | undefined): string {
  if (!changes) return ''
  // A pair such as a and b reads "a → b".
  const renamed = [...changes.renamed].map((names) => names.join(' → '))
  const { added, gone } = changes
  const lines = [
    added.length && say`来源有新字段：${added}`,
    gone.length && say`来源中没有字段：${gone}`,
    renamed.length && say`来源字段已改名：${renamed}`,
  ]
  // An empty list leaves its length 0 in `lines`; such entries are dropped here, so no blank line
  // appears.
  return lines.flatMap((line) => (line ? getLang(line) : [])).join('\n')
}
