import { isFarAhead, isTwoDates, nearYear } from '@common/read-date'
import { say } from '@common/sentence'
import { shortened } from '@common/shortened'
import type { TextForm } from '@common/text-forms'
import { asMarkup } from '@/kit/escape'
import { today } from '@/kit/today'
import { toast } from './messages'
import type { ValueForm } from './read-value'
import { getLang } from './translation'

const hints = {
  number: '不是有效的数字，请重新输入',
  date: '不是有效的日期，请重新输入',
  twoDates: '可能是两个不同的日期，请按年、月、日的顺序输入，年份写四位数',
  time: '不是有效的时间，请重新输入',
  choice: '不是可选的内容，请重新选择',
}

/** What a text is not. */
type Mistyped = keyof typeof hints | TextForm

/** The same of a text that a field can't read. */
export const unreadAs = ({ kind, textForm }: ValueForm): Mistyped =>
  textForm ?? (kind === 'number' || kind === 'time' ? kind : 'date')

/** A field has not taken what was typed: whoever goes straight on to save must not think that it has. */
export function tellMistyped(typed: string, kind: Mistyped): void {
  const hint =
    typeof kind === 'object' ? kind.fault : hints[kind === 'date' && isTwoDates(typed) ? 'twoDates' : kind]
  toast.warning(asMarkup(`“${shortened(typed)}” ${getLang(hint)}`), 6000)
}

/** A field has kept something else than what was entered, because of its limits. */
export function tellLimited(entered: string, kept: string): void {
  const [before, after] = [shortened(entered), shortened(kept)]
  if (before !== after) return tellChanged(before, '超出限制，已改为', after)
  tellLength(kept.length)
}

/** A field has fewer decimals than the number that was typed. */
export function tellRounded(entered: string, kept: string): void {
  tellChanged(shortened(entered), '已四舍五入为', shortened(kept))
}

/** Over the new year, or far ahead, a day without one may have been meant otherwise. */
export function tellYear(typed: string, pattern: string, kept: string): void {
  const isOpen = nearYear(typed, pattern, today()) ?? isFarAhead(typed, pattern, today())
  if (/y/i.test(pattern) && isOpen) tellChanged(shortened(typed), '没有年份，已填为', kept)
}

function tellChanged(before: string, reason: string, after: string): void {
  toast.warning(asMarkup(`“${before}” ${getLang(reason)} “${after}”`), 6000)
}

/**
 * Browsers cut what doesn't fit into a field of limited length without a word, whether it is pasted, dropped, dictated or
 * composed. For `beforeinput` and `compositionend`. A single letter too many is seen by whoever types it.
 */
export function tellCut(event: InputEvent | CompositionEvent): void {
  const { target, data } = event
  const isField = target instanceof HTMLInputElement || target instanceof HTMLTextAreaElement
  if (!isField || target.maxLength < 0 || ('isComposing' in event && event.isComposing)) return
  const [start, end] = [target.selectionStart ?? 0, target.selectionEnd ?? 0]
  const added = (data ?? '').replaceAll('\r', '').trimEnd()
  // A composed word stands there already, as far as it fits.
  const isCut =
    event.type === 'compositionend'
      ? !target.value.slice(0, end).trimEnd().endsWith(added)
      : target.value.length - (end - start) + added.length > target.maxLength
  if (added.length > 1 && isCut) tellLength(target.maxLength)
}

function tellLength(most: number): void {
  toast.warning(say`最多可输入${most}个字符，多出的内容没有保留`, 6000)
}
