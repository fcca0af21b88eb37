/*
 * Builds the menu control from a view that is imported on demand and the menu's click script.
 */
import { widgetControl } from '../widget-control'
import { menuEvents } from './events'

export const menu = widgetControl({
  type: 'menu',
  view: () => import('@/components/widgets/zolvamenu/ZolvaMenu.vue'),
  events: menuEvents,
})
