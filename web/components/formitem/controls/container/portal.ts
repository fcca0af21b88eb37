/*
 * Gives portal pages their own container component, at full height, under the same type.
 */
import { defineControl } from '../../control'
import { container } from '.'
import PortalContainer from './PortalContainer.vue'

export const portalContainer = defineControl({
  type: container.type,
  box: () => ({ height: '100%' }),
  component: PortalContainer,
})
