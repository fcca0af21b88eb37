/*
 * Defines a widget fed by the data set named in options.datasource, whose view loads only when it
 * is asked for.
 */
import { cardEvents } from '../statistic/events'
import { drawnByOptions, widgetControl } from '../widget-control'

export const cardblock = drawnByOptions(
  widgetControl({
    type: 'cardblock',
    view: () => import('@/components/widgets/datacards/TextBlocks.vue'),
    rows: { code: 'options.datasource', recordFirst: true },
    events: cardEvents,
  }),
  ['title', 'note', 'content'],
)
