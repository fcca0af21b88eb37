import { nextTick, onScopeDispose, watch } from 'vue'
import { finishTyping } from '@/kit/keyboard-hold'
import { shortcutKey } from '@/kit/shortcut-key'
import { toast } from './messages'

/** What was entered into a dialog, and isn't part yet of what its page saves. */
interface Draft {
  isUnsaved(): boolean
  /** Makes it so. Without this, only the user can say what becomes of it. */
  keep?: (() => void) | undefined
}

/** In the order in which they were opened. */
const drafts: Draft[] = []

export function followSaveKey(draft: Draft, isOpen: () => boolean): void {
  function leave(): void {
    if (drafts.includes(draft)) drafts.splice(drafts.indexOf(draft), 1)
  }
  watch(isOpen, (isThere) => (isThere ? drafts.push(draft) : leave()), { immediate: true })
  onScopeDispose(leave)
}

/** False where something is left. A dialog that lacks something has told so. */
async function keepDrafts(): Promise<boolean> {
  for (const { isUnsaved, keep } of [...drafts].reverse()) {
    if (!isUnsaved()) continue
    keep?.()
    await nextTick()
    if (!isUnsaved()) continue
    if (!keep) toast.note('请先关闭对话框，再保存')
    return false
  }
  return true
}

/** For a page on which people write: Ctrl+S keeps what stands in its dialogs, and saves. */
export function saveByKey(save: () => unknown): void {
  async function onKey(event: KeyboardEvent): Promise<void> {
    if (shortcutKey(event) !== 's' || !(event.ctrlKey || event.metaKey)) return
    event.preventDefault()
    if (event.repeat) return
    finishTyping(document.body)
    if (await keepDrafts()) await save()
  }
  addEventListener('keydown', onKey)
  onScopeDispose(() => removeEventListener('keydown', onKey))
}
