import { ref } from 'vue'

/**
 * A value that stands in its box otherwise than it is typed: with commas, or without its seconds. It changes with the first
 * key, not when the cursor comes: the browser loses what Tab selects or the mouse is about to, if the text changes then.
 */
export function useRestingText({ resting, typed }: { resting(): string; typed(): string }) {
  const isEdited = ref(false)
  return {
    text: () => (isEdited.value ? typed() : resting()),
    /** What is selected in the box stays selected. */
    edit(box: HTMLInputElement): void {
      const [before, after] = [resting(), typed()]
      if (isEdited.value) return
      isEdited.value = true
      // Somebody may have pasted by mouse.
      if (box.value !== before || before === after) return
      const { selectionStart, selectionEnd, selectionDirection } = box
      box.value = after
      const [start, end] = [selectionStart, selectionEnd].map((place) => samePlace(place ?? 0, before, after))
      box.setSelectionRange(start ?? 0, end ?? 0, selectionDirection ?? undefined)
    },
    rest(): void {
      isEdited.value = false
    },
  }
}

/** Behind the same signs; the end stays the end. */
function samePlace(place: number, before: string, after: string): number {
  if (place === before.length) return after.length
  let same = 0
  for (const sign of before.slice(0, place)) if (sign === after[same]) same++
  return same
}
