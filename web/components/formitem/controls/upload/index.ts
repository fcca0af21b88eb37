import { watch } from 'vue'
import { enterRule } from '@/components/widgets/zolvaupload/rule'
import { defineControl } from '../../control'
import { lazily } from '../lazily'

export const upload = defineControl({
  type: 'upload',
  component: lazily(() => import('./Upload.vue')),
  // A required attachment stays required when the control's code never comes.
  created(item) {
    const { form, config, parentrow } = item
    // Lines answer for their own files.
    if (form.design || parentrow) return
    watch(
      () => item.isShown,
      (isShown, _before, onCleanup) => {
        if (isShown) onCleanup(enterRule(form, config))
      },
      { immediate: true },
    )
  },
})
