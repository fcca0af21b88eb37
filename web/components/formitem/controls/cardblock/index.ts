import { cardEvents } from '../statistic/events'
import { widgetControl } from '../widget-control'

export const cardblock = widgetControl({
  type: 'cardblock',
  view: () => import('@/components/widgets/datacards/TextBlocks.vue'),
  rows: { code: 'options.datasource', recordFirst: true },
  events: cardEvents,
})
