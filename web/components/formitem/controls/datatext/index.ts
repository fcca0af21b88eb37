import { cardEvents } from '../statistic/events'
import { widgetControl } from '../widget-control'

export const datatext = widgetControl({
  type: 'datatext',
  view: () => import('@/components/widgets/zolvadatatext/DataText.vue'),
  rows: { code: 'options.datasource', recordFirst: true },
  events: cardEvents,
})
