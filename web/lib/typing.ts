import { shortened } from '@common/shortened'
import { asMarkup } from '@/kit/escape'
import { toast } from './messages'
import { getLang } from './translation'

const hints = {
  number: '不是有效的数字，请重新输入',
  date: '不是有效的日期，请重新输入',
  time: '不是有效的时间，请重新输入',
  choice: '不是可选的内容，请重新选择',
}

/** A field has not taken what was typed: whoever goes straight on to save must not think that it has. */
export function tellMistyped(typed: string, kind: keyof typeof hints): void {
  toast.warning(asMarkup(`“${shortened(typed)}” ${getLang(hints[kind])}`), 6000)
}

/** A field has kept something else than what was entered, because of its limits. */
export function tellLimited(entered: string, kept: string): void {
  const [before, after] = [shortened(entered), shortened(kept)]
  if (before !== after) return tellChanged(before, '超出限制，已改为', after)
  const text = getLang('最多可输入{0}个字符，多出的内容没有保留').replace('{0}', String(kept.length))
  toast.warning(asMarkup(text), 6000)
}

/** A field has fewer decimals than the number that was typed. */
export function tellRounded(entered: string, kept: string): void {
  tellChanged(shortened(entered), '已四舍五入为', shortened(kept))
}

function tellChanged(before: string, reason: string, after: string): void {
  toast.warning(asMarkup(`“${before}” ${getLang(reason)} “${after}”`), 6000)
}

/** Browsers cut what is pasted into a field of limited length without a word. */
export function tellCutPaste({ target, clipboardData, defaultPrevented }: ClipboardEvent): void {
  const isField = target instanceof HTMLInputElement || target instanceof HTMLTextAreaElement
  if (defaultPrevented || !isField || target.readOnly || target.maxLength < 0) return
  const kept = target.value.length - ((target.selectionEnd ?? 0) - (target.selectionStart ?? 0))
  const pasted = (clipboardData?.getData('text/plain') ?? '').replaceAll('\r', '').trimEnd()
  if (kept + pasted.length <= target.maxLength) return
  toast.warning(
    getLang('最多可输入{0}个字符，多出的内容没有粘贴').replace('{0}', String(target.maxLength)),
    6000,
  )
}
