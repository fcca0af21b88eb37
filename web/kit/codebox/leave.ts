import { words } from '../words'
import './leave.css'

const stops = 'a[href], button, input, select, textarea, [tabindex]'

/**
 * An editor keeps Tab, and takes Escape for its lists and its search. An Escape that it has no use for leads to what comes
 * behind it: in a dialog, to the buttons. Whoever is in the editor reads so.
 */
export function leaveByEscape(editor: HTMLElement): void {
  const hint = words.translate('按 Esc 离开编辑器')
  editor.classList.add('left-by-escape')
  editor.dataset.hint = hint
  editor.role = 'group'
  editor.ariaLabel = hint
  editor.addEventListener('keydown', (event) => {
    if (event.key !== 'Escape' || event.defaultPrevented) return
    const next = stopBehind(editor)
    if (!next) return
    // The dialog closes with the next one.
    event.stopPropagation()
    next.focus()
  })
}

/** What Tab would lead to; behind the last one, the first. */
function stopBehind(editor: HTMLElement): HTMLElement | undefined {
  const around = editor.closest('[role=dialog]') ?? document.body
  const others = [...around.querySelectorAll<HTMLElement>(stops)].filter(
    (stop) =>
      stop.tabIndex >= 0 &&
      !stop.matches(':disabled') &&
      !editor.contains(stop) &&
      stop.getClientRects().length > 0,
  )
  const isBehind = (stop: Node) => editor.compareDocumentPosition(stop) & Node.DOCUMENT_POSITION_FOLLOWING
  return others.find(isBehind) ?? others[0]
}
