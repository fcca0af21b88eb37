import { widgetControl } from '../widget-control'
import { cardEvents } from './events'

export const statistic = widgetControl({
  type: 'statistic',
  view: () => import('@/components/widgets/datacards/StatisticCards.vue'),
  rows: { code: 'options.datasource', from: ['part.data', 'part.remotedata', 'host.data', 'remotedata'] },
  events: cardEvents,
})
