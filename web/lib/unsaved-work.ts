import { onScopeDispose } from 'vue'
import { onBeforeRouteLeave } from 'vue-router'
import { finishTyping } from '@/kit/keyboard-hold'
import { confirm } from './messages'
import {
  askBeforeUnload,
  hasFailedSince,
  holdsUnsaved,
  isAtWork,
  standInside,
  type RecordHost,
} from './unsaved'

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

/** Milliseconds that what is under way may take before its user is asked. */
const patience = 10_000
const step = 100

async function until(isSo: () => boolean, time = Infinity): Promise<void> {
  for (let rest = time; rest > 0 && !isSo(); rest -= step)
    await new Promise((later) => setTimeout(later, step))
}

/**
 * Whether pages may go that hold something: what is under way there is waited for, and what is unsaved then is asked
 * about. Where something has failed, its user stays to read that.
 */
export async function mayGo(
  pages: readonly Window[],
  isUnsaved: () => boolean,
  text: string,
  isBusy: typeof isAtWork = isAtWork,
): Promise<boolean> {
  const began = Date.now()
  const isOver = () => !pages.some(isBusy)
  await until(isOver, patience)
  if (!isOver() && isUnsaved()) {
    let isAnswered = false
    const ended = until(() => isAnswered || isOver())
    const isFree = await confirm('保存或提交还没有完成，是否关闭?', '关闭', ended)
    isAnswered = true
    if (isFree || !isOver()) return isFree
  }
  return !pages.some((page) => hasFailedSince(page, began)) && (!isUnsaved() || confirm(text, '关闭'))
}

let question: Promise<boolean> | undefined

/** Whether the page may go: nothing is unsaved, or its user lets that go. Whoever presses Back again is asked once. */
export async function mayLose(
  isUnsaved: () => boolean,
  text = '数据未保存，确认关闭吗？',
  pages: readonly Window[] = [window],
): Promise<boolean> {
  if (!isUnsaved()) return true
  question ??= mayGo(pages, isUnsaved, text).finally(() => (question = undefined))
  return question
}
