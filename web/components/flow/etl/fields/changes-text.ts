import type { SourceChanges } from '@common/etl/source-changes'
import { getLang } from '@/lib/translation'

/** One line for each kind of change. */
export function changesText(changes: SourceChanges | undefined): string {
  if (!changes) return ''
  const renamed = [...changes.renamed].map((names) => names.join(' → '))
  const lines: [string, string[]][] = [
    ['来源有新字段：', changes.added],
    ['来源中没有字段：', changes.gone],
    ['来源字段已改名：', renamed],
  ]
  return lines.flatMap(([text, names]) => (names.length ? getLang(text) + names.join('、') : [])).join('\n')
}
