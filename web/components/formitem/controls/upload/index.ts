import { watch } from 'vue'
import { followLineFile } from '@/components/host/record/uploads'
import { enterRule } from '@/components/widgets/zolvaupload/rule'
import { defineControl } from '../../control'
import { isOn, optionsOf } from '../../item/item'
import { lazily } from '../lazily'
import { hasNoPlace } from './line-file'

export const upload = defineControl({
  type: 'upload',
  component: lazily(() => import('./Upload.vue')),
  // A required attachment stays required when the control's code never comes.
  created(item) {
    const { form, config } = item
    if (form.design) return
    if (item.parentrow) {
      followLineFile(form, {
        get row() {
          return item.formdata
        },
        get config() {
          return item.config
        },
        get isAsked() {
          return isOn(optionsOf(item.config).notempty) && item.isShown && !hasNoPlace(item)
        },
      })
      return
    }
    watch(
      () => item.isShown,
      (isShown, _before, onCleanup) => {
        if (isShown) onCleanup(enterRule(form, config))
      },
      { immediate: true },
    )
  },
})
