import { shallowRef, watch, type Component, type ShallowRef } from 'vue'
import { toast } from '@/lib/messages'

/**
 * A view that most pages never open: it is loaded when it is needed first. When that fails the user reads it, and
 * `close` ends the need, so that the next time it is asked for again.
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
        view.value = (await load()).default
      } catch (error) {
        console.error(error)
        toast.failure('页面加载失败，请检查网络后重试')
        close()
      }
    },
    { immediate: true },
  )
  return view
}
