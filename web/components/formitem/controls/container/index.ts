import { defineControl } from '../../control'
import Container from './Container.vue'
import { containerMembers } from './members'

export const container = defineControl({
  type: 'container',
  component: Container,
  members: containerMembers,
})
