/*
 * Registers the text data card, which counts as drawn by its title, number and note options.
 */
import { cardEvents } from '../statistic/events'
import { drawnByOptions, widgetControl } from '../widget-control'

export const datatext = drawnByOptions(
  widgetControl({
    type: 'datatext',
    view: () => import('@/components/widgets/datacards/FigureCards.vue'),
    rows: { code: 'options.datasource', recordFirst: true },
    events: cardEvents,
  }),
  ['title', 'number', 'note'],
)
