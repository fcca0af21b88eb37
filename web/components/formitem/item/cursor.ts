import { nextTick } from 'vue'
import { fieldOf } from '@common/fields/field'
import { frameId } from '@/components/host/cursor'
import type { FormItem, ItemCursor } from './item'

/** How the keyboard comes to an item. */
export const cursor: ItemCursor & ThisType<FormItem> = {
  takeCursor(stopsSave) {
    if (!stopsSave && !fieldOf(this.config).takesCursor) return
    goTo(this, stopsSave)
    if (!stopsSave) return
    // Closed cards, tabs and panels around it open themselves.
    document.getElementById(frameId(this.id))?.dispatchEvent(new Event('reveal', { bubbles: true }))
    const isMeant = () => this.parentrow || this.config.iscurrent
    void nextTick(() => isMeant() && goTo(this, stopsSave))
  },
}

/** Several elements may share a frame: then the first one that takes the keyboard. */
function inputOf({ id }: FormItem): HTMLElement | null {
  const frame = document.getElementById(frameId(id))
  const parts = '.content :is(input, button, [contenteditable], [tabindex="0"])'
  return document.getElementById(id) ?? frame?.querySelector<HTMLElement>(parts) ?? frame
}

function goTo(item: FormItem, stopsSave: boolean): void {
  const input = inputOf(item)
  // A phone's keyboard would cover the page; only what stops a save is worth a jump.
  if (!item.ismobile) {
    input?.focus()
    // As with the Tab key, what is typed next takes the place of the value.
    if (input instanceof HTMLInputElement) input.select()
  }
  if (stopsSave && document.activeElement !== input) input?.scrollIntoView({ block: 'center' })
}
