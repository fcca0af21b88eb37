/*
 * Turns a button that lists further buttons into a pair: the button itself and a native select
 * beside it. The entries are read once, when the pair is built, and a choice goes back to the
 * caller by the entry's name.
 */
import { getLang } from '@/lib/translation'
import { textOf } from '@/lib/format/text'
import type { CustomElement } from '../features/display'
import { element } from './elements'

type Entry = Record<string, unknown>

const entriesOf = ({ type, buttons }: CustomElement) =>
  type === 'button' && Array.isArray(buttons) ? (buttons as Entry[]) : []

/** Gives a button that has others below it a menu of them: the browser's own, which costs nothing until it opens. */
export function withMenu(
  button: HTMLElement,
  part: CustomElement,
  pick: (name: string) => void,
  isAsWritten = false,
): HTMLElement {
  const entries = entriesOf(part)
  if (!entries.length) return button
  const menu = element('select', { className: `${button.className} more`, ariaLabel: getLang('更多') })
  const option = (textContent: string) => element('option', { textContent, hidden: !textContent })
  menu.append(
    option(''),
    ...entries.map(({ label }) => option(isAsWritten ? textOf(label) : getLang(textOf(label)))),
  )
  menu.onclick = (event) => event.stopPropagation()
  menu.onchange = () => {
    // The blank option comes first, so option 2 is entries[1]; the blank itself gives entries[-1],
    // which is undefined and picks nothing.
    const entry = entries[menu.selectedIndex - 1]
    // Without going back to the blank, choosing the same entry again would bring no change event.
    menu.selectedIndex = 0
    if (entry) pick(textOf(entry.name))
  }
  const box = element('span', { className: 'split' })
  box.append(button, menu)
  return box
}
