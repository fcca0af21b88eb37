import { onScopeDispose, ref, watch, type Ref } from 'vue'

/** Counts on after each pause, as long as somebody may see it. Without a pause it stands still. */
export function useTurns(pause: () => number | undefined): Ref<number> {
  const turn = ref(0)
  let timer: ReturnType<typeof setInterval> | undefined
  // New data mustn't begin the pause anew: only another pause does.
  watch(
    pause,
    (time) => {
      clearInterval(timer)
      if (time) timer = setInterval(() => void (document.hidden || turn.value++), Math.max(time, 300))
    },
    { immediate: true },
  )
  onScopeDispose(() => clearInterval(timer))
  return turn
}
