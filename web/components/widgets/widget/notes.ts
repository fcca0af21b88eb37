import { inject, onScopeDispose, type InjectionKey } from 'vue'

/** The notes below a widget, which its view adds to. */
export const notesKey: InjectionKey<Set<() => string>> = Symbol('notes')

/** For views that can't draw all that their rows hold: says what is missing, or nothing. */
export function useNote(note: () => string): void {
  const notes = inject(notesKey, undefined)
  notes?.add(note)
  onScopeDispose(() => notes?.delete(note))
}
