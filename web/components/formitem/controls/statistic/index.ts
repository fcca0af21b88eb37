/*
 * Registers the statistic cards, whose view is imported on demand and whose rows come from the
 * data set named in the options.
 */
import { drawnByOptions, widgetControl } from '../widget-control'
import { cardEvents } from './events'

export const statistic = drawnByOptions(
  widgetControl({
    type: 'statistic',
    view: () => import('@/components/widgets/datacards/FigureCards.vue'),
    rows: { code: 'options.datasource', recordFirst: true },
    events: cardEvents,
  }),
  ['title', 'number'],
)
