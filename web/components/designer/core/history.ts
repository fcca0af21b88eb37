import { nextTick } from 'vue'
import { textBox } from '@/kit/undo-keys'

interface Changed<State> {
  stateOf(): State
  isSame(one: State, other: State): boolean
  restore(state: State): void
  /** What somebody is typing about, beside the box: typing goes on there only. */
  subject?(): unknown
  longest: number
}

export type History<State = unknown> = ReturnType<typeof createHistory<State>>

/** The steps by which something was changed. What is typed into one box is one step. */
export function createHistory<State>({ stateOf, isSame, restore, subject, longest }: Changed<State>) {
  let before: State[] = []
  let after: State[] = []
  let now = stateOf()
  let isChanged = false
  /** Where somebody typed last, and about what. */
  let typing: readonly unknown[] = []

  /** What comes by itself, as by being drawn or selected, belongs to the step before. */
  const settle = () => void nextTick(() => isChanged || (now = stateOf()))

  function placeNow(): readonly unknown[] {
    const box = document.activeElement
    return box?.matches(textBox) ? [box, subject?.()] : []
  }
  const isGoingOn = (place: readonly unknown[]) =>
    place.length > 0 && before.length > 0 && place.every((part, index) => part === typing[index])

  function take(place = placeNow()): void {
    if (!isChanged) return
    isChanged = false
    const state = stateOf()
    if (isSame(state, now)) return
    if (!isGoingOn(place)) {
      before = [...before, now].slice(-longest)
      typing = place
      listenTo(place)
    }
    after = []
    now = state
  }

  /** All that is typed there until somebody leaves is one step, and no letter has to wait for it. */
  function listenTo(place: readonly unknown[]): void {
    const [box] = place
    if (!(box instanceof Element)) return
    const leave = () => {
      take(place)
      typing = []
    }
    box.addEventListener('focusout', leave, { once: true })
  }

  /** Tells whether there was a step to go. */
  function go(from: () => State[], to: () => State[]): boolean {
    take()
    const state = from().pop()
    if (state === undefined) return false
    to().push(now)
    typing = []
    restore(state)
    now = state
    settle()
    return true
  }

  return {
    /** Something has been changed. */
    note(): void {
      isChanged = true
      if (!isGoingOn(placeNow())) void nextTick(() => take())
    },
    undo: () =>
      go(
        () => before,
        () => after,
      ),
    redo: () =>
      go(
        () => after,
        () => before,
      ),
    /** What was changed since cannot be taken back any more. */
    forget(): void {
      before = []
      after = []
      isChanged = false
      settle()
    },
    /** Something has another name from here on, in every state that can come back. */
    rename(follow: (state: State) => State): void {
      take()
      before = before.map(follow)
      after = after.map(follow)
      now = follow(now)
    },
    settle,
  }
}
