/*
 * Defines the tab menu as a control, with a lazily imported component and its click script.
 */
import { defineControl } from '../../control'
import { lazily } from '../lazily'
import { headerTabEvents } from './events'

export const zolvaheadertab = defineControl({
  type: 'zolvaheadertab',
  drawsAll: true,
  component: lazily(() => import('./HeaderTab.vue')),
  events: headerTabEvents,
})
