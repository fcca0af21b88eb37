import { cardEvents } from '../statistic/events'
import { widgetControl } from '../widget-control'

export const datatext = widgetControl({
  type: 'datatext',
  view: () => import('@/components/widgets/zolvadatatext/DataText.vue'),
  rows: { code: 'options.datasource', from: ['host.data', 'remotedata', 'host.remotedata'] },
  events: cardEvents,
})
