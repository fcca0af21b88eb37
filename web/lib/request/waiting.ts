import { ref } from 'vue'

/** Milliseconds of silence after which the user is offered a way out. */
const patience = 10_000

/** The open requests, by what ends them. */
const open = new Set<() => void>()
let timer: ReturnType<typeof setTimeout> | undefined

/** Requests are open, and none has moved for a while. A report may take that long, so only the user can tell. */
export const isSilent = ref(false)

/** Counts a request as open until the returned function is called. */
export function beginWaiting(giveUp: () => void): () => void {
  open.add(giveUp)
  if (open.size === 1) noteProgress()
  return () => {
    open.delete(giveUp)
    noteProgress()
  }
}

export function noteProgress(): void {
  clearTimeout(timer)
  isSilent.value = false
  if (open.size) timer = setTimeout(() => (isSilent.value = true), patience)
}

/** Ends all open requests as if their time had run out. */
export function stopWaiting(): void {
  for (const giveUp of [...open]) giveUp()
}
