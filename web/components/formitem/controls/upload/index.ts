import { onBeforeUnmount } from 'vue'
import { enterRule } from '@/components/widgets/zolvaupload/rule'
import { defineControl } from '../../control'
import { lazily } from '../lazily'

export const upload = defineControl({
  type: 'upload',
  component: lazily(() => import('./Upload.vue')),
  // A required attachment stays required when the control's code never comes.
  created({ form, config }) {
    if (!form.design) onBeforeUnmount(enterRule(form, config))
  },
})
