import { shallowRef, watch, type Component, type ShallowRef } from 'vue'
import { loadLate } from '@/lib/lazy-view'
import { tellFailure } from '@/lib/tell-failure'

/**
 * A view that most pages never open: it is loaded when it is needed first, and stays. When it can't be had the user
 * reads it, and `close` ends the need.
 */
export function onDemand<View extends Component>(
  isNeeded: () => boolean | undefined,
  load: () => Promise<{ default: View }>,
  close: () => void,
): ShallowRef<View | undefined> {
  const view = shallowRef<View>()
  watch(
    isNeeded,
    async (needed) => {
      if (!needed || view.value) return
      try {
        view.value = (await loadLate(load)).default
      } catch (error) {
        console.error(error)
        tellFailure(error, 'failure')
        close()
      }
    },
    { immediate: true },
  )
  return view
}

/** For a field whose window opens by one key: whoever writes on at once would write into the field until it is there. */
export const prepareDialog = (): void =>
  void loadLate(() => import('./HostDialog.vue')).catch(() => undefined)
