import { onScopeDispose } from 'vue'

export type Handler = (payload?: unknown) => void

/** Named events between parts that don't know each other. */
export class Emitter<Name extends string = string> {
  private readonly handlers = new Map<Name, Set<Handler>>()

  on(name: Name, handler: Handler): () => void {
    const handlers = this.handlers.get(name) ?? new Set()
    this.handlers.set(name, handlers.add(handler))
    return () => handlers.delete(handler)
  }

  emit(name: Name, payload?: unknown): void {
    for (const handler of [...(this.handlers.get(name) ?? [])]) handler(payload)
  }
}

export type AppEvent =
  | 'refreshremind'
  | 'refreshdbbyvery'
  /** Something has come or gone that waits for the user: lists of it load again. */
  | 'waitingchanged'
  /** The user has another name, place or company by now. */
  | 'usermoved'
  | 'printinfoset'
  | 'appsetclose'
  | 'pwdok'
  | 'pwdchanged'
  | 'signinneeded'
  | 'signedin'
  | 'myworkfilter'
  | `callParent${string}`

/** The events that all pages hear. Stored call texts emit them too, by these names. */
export const events = new Emitter<AppEvent>()

/** Listens as long as the calling page lives. */
export function useEvent(name: AppEvent, handler: Handler): void {
  onScopeDispose(events.on(name, handler))
}
