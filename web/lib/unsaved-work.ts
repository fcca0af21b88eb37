import { onScopeDispose } from 'vue'
import { onBeforeRouteLeave } from 'vue-router'
import { finishTyping } from '@/kit/keyboard-hold'
import { confirm } from './messages'
import { askBeforeUnload, holdsUnsaved, isAtWork, standInside, type RecordHost } from './unsaved'

/**
 * For what people write that is no record: a design, a style sheet, a library. While it is unsaved, the browser asks
 * before it closes the page, and the main frame before it closes the page's tab.
 */
export function guardUnsaved(isUnsaved: () => boolean): void {
  guardDraft(() => {
    // Some fields tell what was typed only when they are left.
    finishTyping(document.body)
    return isUnsaved()
  })
}

/** The same for a whole page, whose Back button asks too. */
export function guardPage(isUnsaved: () => boolean): void {
  guardUnsaved(isUnsaved)
  onBeforeRouteLeave(() => mayLose(() => isUnsaved() || holdsUnsaved(window)))
}

/**
 * The same for a dialog that keeps its entries to itself until they are confirmed. It looks only when something would
 * take the page away.
 */
export function guardDraft(isChanged: () => boolean, about: RecordHost = {}): void {
  const draft: RecordHost = { vostate: 'edit', ...about }
  onScopeDispose(standInside(() => (isChanged() ? draft : undefined)))
  onScopeDispose(askBeforeUnload(isChanged))
}

/** Ends when a save that is under way on the page has ended, or after ten seconds. */
export async function workDone(page: Window): Promise<void> {
  for (let tries = 0; tries < 100 && isAtWork(page); tries++) {
    await new Promise((later) => setTimeout(later, 100))
  }
}

let question: Promise<boolean> | undefined

/** Whether the page may go: nothing is unsaved, or its user lets that go. Whoever presses Back again is asked once. */
export async function mayLose(isUnsaved: () => boolean, text = '数据未保存，确认关闭吗？'): Promise<boolean> {
  if (!isUnsaved()) return true
  const ask = async () => {
    await workDone(window)
    return !isUnsaved() || confirm(text, '关闭')
  }
  question ??= ask().finally(() => (question = undefined))
  return question
}
