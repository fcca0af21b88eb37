import { defineComponent, toRef, watch, type PropType } from 'vue'
import { showImages } from '@/kit/image-viewer'
import { useBackButton } from '@/lib/back-entry'
import type { FormHost } from '@/components/host'

/** Shows the host's pictures over the whole page as long as the host says so. */
export default defineComponent({
  props: { host: { type: Object as PropType<FormHost>, required: true } },
  setup({ host }) {
    useBackButton(toRef(host, 'imgVisible'))
    watch(
      () => host.imgVisible,
      (isOpen, _before, onCleanup) => {
        if (isOpen) onCleanup(showImages(0, host.previewList, () => host.closeViewer()))
      },
      { immediate: true },
    )
    return () => null
  },
})
