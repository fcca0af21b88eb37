import { ref, watch } from 'vue'
import { confirm } from '@/lib/messages'
import { guardDraft } from '@/lib/unsaved-work'
import { settingsText } from './draft'

/**
 * Asks before a dialog closes whose `settings` somebody has edited since they `began` to stand there: the `may-close`
 * of its frame. "取 消" needs no question.
 */
export function useEdits(began: () => unknown, settings: () => object | undefined): () => Promise<boolean> {
  const before = ref<string>()
  watch(began, () => (before.value = settingsText(settings())), { immediate: true, flush: 'sync' })
  const isEdited = () => settingsText(settings()) !== before.value
  guardDraft(isEdited)
  return async () => !isEdited() || confirm('数据未保存，确认关闭吗？', '关闭')
}
