/*
 * Turns key presses into changes of the selection or of the lists of controls. The returned
 * handler builds a name such as Ctrl+d from the event and runs the action of that name. Order and
 * nesting are read from the elements on the page, while moves are written to the lists of
 * controls; the canvas's two maps lead from a control to its element and from a list's element to
 * its data. After a removal, a remembered gap stands in for the selected control until the
 * selection changes.
 */
import { nextTick, toRaw, type Ref } from 'vue'
import type { ControlDescriptor } from '@common/design'
import { asMarkup } from '@/kit/escape'
import { shortcutKey } from '@/kit/shortcut-key'
import { toast } from '@/lib/messages'
import { warningAbout } from '../core/drop'
import type { Canvas, CanvasList } from './canvas'

const itemClass = 'canvas-item'

/**
 * The canvas itself has the focus, and its keys act on the selected control: arrows select another one, with Alt they
 * move it, Delete removes it and Ctrl+D doubles it. Escape leads back from an input.
 */
export function canvasKeys(
  canvas: Canvas,
  root: Readonly<Ref<HTMLElement | null>>,
): (event: KeyboardEvent) => void {
  const { designer, elements, lists } = canvas

  function selected(): { control: ControlDescriptor; element: HTMLElement; holder: CanvasList } | undefined {
    const control = designer.selected as ControlDescriptor | null
    // The map is keyed by raw objects, so a reactive proxy has to be unwrapped before the lookup.
    const element = control && elements.get(toRaw(control))
    const holder = element?.parentElement && lists.get(element.parentElement)
    return control && element?.isConnected && holder ? { control, element, holder } : undefined
  }

  /** Where a control was removed, and what is selected since. */
  let gap: { before: Element | null; selected: unknown } | undefined
  // Selecting another control makes the gap void without any reset.
  const isAtGap = () => gap?.selected === designer.selected

  function select(element: Element | null | undefined): void {
    const list = element?.parentElement
    if (!list) return
    // The place among the children serves as index into the data, so a list's element must hold
    // one child for each control, in the same order.
    const control = lists.get(list)?.current()[[...list.children].indexOf(element)]
    if (control) canvas.select(control)
  }

  /** The controls that can be seen, in the order of the page. */
  function neighbour(from: Element | null | undefined, isForward: boolean): Element | null {
    if (!root.value) return null
    // Skipping, unlike rejecting, still visits what is inside a node. A walk forward thus goes
    // from a container to the first visible control in it.
    const walker = document.createTreeWalker(root.value, NodeFilter.SHOW_ELEMENT, (node) =>
      (node as Element).classList.contains(itemClass) && (node as HTMLElement).offsetParent
        ? NodeFilter.FILTER_ACCEPT
        : NodeFilter.FILTER_SKIP,
    )
    // Without a start the walk begins at the root: forward gives the first control, backward gives
    // null.
    if (from?.isConnected) walker.currentNode = from
    return (isForward ? walker.nextNode() : walker.previousNode()) as Element | null
  }

  function move(key: string): void {
    const found = selected()
    const target = found && targetOf(found.element, key)
    const into = target && lists.get(target.list)
    // Controls move only between lists of the same group.
    if (!found || !into || into.rule.group !== found.holder.rule.group) return
    const { control, holder } = found
    const rest = holder.current().filter((other) => toRaw(other) !== toRaw(control))
    if (into === holder) {
      // The place counts in the list without the control: in A, B, C, moving B down gives place 2,
      // and A, C becomes A, C, B.
      rest.splice(target.place, 0, control)
      holder.put(rest)
      designer.touch()
      return
    }
    // Asked before either list changes, so that a refused move leaves the control where it was.
    const warning = warningAbout(control, into.rule)
    if (warning) return toast.warning(asMarkup(warning))
    holder.put(rest)
    const next = [...into.current()]
    next.splice(target.place, 0, control)
    into.put(next)
    canvas.receive(control, into.rule)
    // The element in the new list exists only after the next rendering.
    void nextTick(() => elements.get(toRaw(control))?.scrollIntoView({ block: 'nearest' }))
  }

  /** Up and down: within its list, then on to the next one. Left: out of its container. Right: into the one before it. */
  function targetOf(element: HTMLElement, key: string): { list: Element; place: number } | undefined {
    const list = element.parentElement
    if (!list) return undefined
    const place = [...list.children].indexOf(element)
    if (key === 'ArrowLeft') {
      const owner = list.closest(`.${itemClass}`)
      // Directly behind the container that is left.
      return owner?.parentElement
        ? { list: owner.parentElement, place: [...owner.parentElement.children].indexOf(owner) + 1 }
        : undefined
    }
    if (key === 'ArrowRight') {
      // With no list in the element before it, the one after it is tried. The control goes to the
      // end of the first list found.
      const inner =
        element.previousElementSibling?.querySelector('.droplist') ??
        element.nextElementSibling?.querySelector('.droplist')
      return inner ? { list: inner, place: inner.children.length } : undefined
    }
    const isDown = key === 'ArrowDown'
    const next = place + (isDown ? 1 : -1)
    if (next >= 0 && next < list.children.length) return { list, place: next }
    const owner = list.closest(`.${itemClass}`)
    // Lists of containers nested deeper are left out, as their closest item is another one.
    const siblings = [...(owner?.querySelectorAll('.droplist') ?? [])].filter(
      (other) => other.closest(`.${itemClass}`) === owner,
    )
    // Beyond the first or last list this is undefined and nothing moves. Going down from list 0 of
    // two enters list 1 at its top; going up from list 1 enters list 0 at its end.
    const other = siblings[siblings.indexOf(list) + (isDown ? 1 : -1)]
    return other && { list: other, place: isDown ? 0 : other.children.length }
  }

  const actions: Record<string, () => unknown> = {
    // At a gap, the walk from the control before it leads to the one that followed the removed
    // control.
    ArrowDown: () => select(neighbour(isAtGap() ? gap?.before : selected()?.element, true)),
    ArrowUp: () => select(isAtGap() ? gap?.before : neighbour(selected()?.element, false)),
    // Starts at the parent, since closest would otherwise find the element itself.
    ArrowLeft: () => select(selected()?.element.parentElement?.closest(`.${itemClass}`)),
    ArrowRight: () => select(selected()?.element.querySelector(`.${itemClass}`)),
    async Delete() {
      const found = selected()
      if (!found) return
      // Has to be found before the removal: a detached element gives no place to walk from.
      const before = neighbour(found.element, false)
      const isGone = await canvas.remove(found.control, found.holder.current())
      if (isGone) gap = { before, selected: designer.selected }
    },
    'Ctrl+d'() {
      const found = selected()
      if (found) canvas.copy(found.control, found.holder.current())
    },
    'Alt+ArrowDown': () => move('ArrowDown'),
    'Alt+ArrowUp': () => move('ArrowUp'),
    'Alt+ArrowLeft': () => move('ArrowLeft'),
    'Alt+ArrowRight': () => move('ArrowRight'),
  }

  return (event) => {
    const { key, altKey, ctrlKey, metaKey, target } = event
    if (event.defaultPrevented) return
    if (target !== root.value) {
      if (key === 'Escape') root.value?.focus({ preventScroll: true })
      return
    }
    const action = actions[`${ctrlKey || metaKey ? 'Ctrl+' : ''}${altKey ? 'Alt+' : ''}${shortcutKey(event)}`]
    if (!action) return
    // Only keys with an action lose their usual effect in the browser.
    event.preventDefault()
    action()
  }
}
