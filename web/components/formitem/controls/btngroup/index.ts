import { isOn } from '@common/design'
import { defineControl } from '../../control'
import ButtonGroup from './ButtonGroup.vue'
import { groupEntryEvents } from './events'

export const btngroup = defineControl({
  type: 'btngroup',
  fitsContent: true,
  oneLine: true,
  sized: true,
  component: ButtonGroup,
  // It stays in sight while the form is scrolled, and what goes on below it can't be taken for its own.
  box: ({ autofix }) =>
    isOn(autofix) ? { position: 'sticky', top: '0', zIndex: 10, backdropFilter: 'blur(12px)' } : undefined,
  entryEvents: groupEntryEvents,
})
