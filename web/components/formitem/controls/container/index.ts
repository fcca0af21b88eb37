/*
 * Defines the page container and reports which of its controls are out of sight.
 */
import { defineControl } from '../../control'
import { shownAreas } from './areas'
import Container from './Container.vue'
import { containerMembers } from './members'

export const container = defineControl({
  type: 'container',
  component: Container,
  members: containerMembers,
  hides({ config }) {
    const { header, footer, aside } = shownAreas(config)
    // Header and footer share `headeritems`, so these are hidden only when neither band shows.
    return [!header && !footer && config.headeritems, !aside && config.asideitems].flatMap(
      (items) => items || [],
    )
  },
})
