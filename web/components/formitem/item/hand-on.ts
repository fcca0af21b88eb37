import type { ObjectDirective } from 'vue'
import type { ControlDescriptor } from '@common/design'
import { handOn } from '@/kit/keyboard-hold'
import type { Host } from '@/components/host'
import { answersTo } from '@/components/host/button-states'

/**
 * Buttons come and go with the state of their record. One that goes hands the keyboard on: to the first field where the
 * user begins to enter a record, else to the next button of its group.
 */
export const vHandOn: ObjectDirective<HTMLElement, { form: Host; config: ControlDescriptor }> = {
  beforeUnmount(element, { value: { form, config } }) {
    const page = element.closest<HTMLElement>('form')
    const group = element.closest<HTMLElement>('[role=group]') ?? page
    const place = group ? usable(group, 'button').findIndex((button) => element.contains(button)) : 0
    const isBeginning = ['button_add', 'button_edit'].some((name) => answersTo(config, name))
    handOn(element, () => {
      const field = isBeginning && !form.formlock && page && usable(page, fields)[0]
      if (field) return field
      const buttons = group?.isConnected ? usable(group, 'button') : []
      return buttons[Math.min(place, buttons.length - 1)] ?? page
    })
  },
}

const fields =
  'input:not([type=hidden], [type=file], [readonly]), textarea:not([readonly]), [contenteditable=true]'

const usable = (area: HTMLElement, kind: string) =>
  [...area.querySelectorAll<HTMLElement>(kind)].filter(
    (element) => !element.matches(':disabled, [inert] *') && element.getClientRects().length > 0,
  )
