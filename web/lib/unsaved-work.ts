import { onScopeDispose, watch } from 'vue'
import { onBeforeRouteLeave } from 'vue-router'
import { confirm } from './messages'
import { askBeforeUnload, type RecordHost } from './unsaved'

/**
 * For what people write that is no record: a design, a style sheet, a library. While it is unsaved, the browser asks
 * before it closes the page, and the main frame before it closes the page's tab.
 */
export function guardUnsaved(isUnsaved: () => boolean): void {
  const page: Window & { voucher?: RecordHost } = window
  const mark: RecordHost = { vostate: 'edit' }
  let release: (() => void) | undefined
  const end = () => {
    release?.()
    release = undefined
    if (page.voucher === mark) delete page.voucher
  }
  watch(
    isUnsaved,
    (unsaved) => {
      end()
      if (!unsaved) return
      release = askBeforeUnload()
      // A dialog may be unsaved on a page that is, too.
      page.voucher ??= mark
    },
    { flush: 'sync', immediate: true },
  )
  onScopeDispose(end)
}

/** The same for a whole page, whose Back button asks too. */
export function guardPage(isUnsaved: () => boolean): void {
  guardUnsaved(isUnsaved)
  onBeforeRouteLeave(() => !isUnsaved() || askToLeave())
}

let question: Promise<boolean> | undefined

/** Whether the page may go with its unsaved data. Whoever presses Back again has not answered yet, and is asked once. */
export function askToLeave(text = '数据未保存，确认关闭吗？'): Promise<boolean> {
  question ??= confirm(text).finally(() => (question = undefined))
  return question
}
