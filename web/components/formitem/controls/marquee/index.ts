/*
 * Keeps the marquee's widget entry apart from its control, so that another control can wrap the
 * same entry.
 */
import type { WidgetEntry } from '@/components/widgets/widget'
import { widgetControl } from '../widget-control'

export const marqueeEntry: WidgetEntry = {
  type: 'marquee',
  view: () => import('@/components/widgets/marquee/Marquee.vue'),
  rows: { code: 'datasource' },
}

export const marquee = widgetControl(marqueeEntry)
