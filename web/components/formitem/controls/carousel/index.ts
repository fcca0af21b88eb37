/*
 * Defines the carousel widget and exports its entry as well, so that the big screen version starts
 * from the same settings.
 */
import type { WidgetEntry } from '@/components/widgets/widget'
import { widgetControl } from '../widget-control'
import { carouselEvents } from './events'

export const carouselEntry: WidgetEntry = {
  type: 'carousel',
  view: () => import('@/components/widgets/carousel/ZolvaCarousel.vue'),
  rows: { code: 'options.datasource' },
  events: carouselEvents,
}

export const carousel = widgetControl(carouselEntry)
