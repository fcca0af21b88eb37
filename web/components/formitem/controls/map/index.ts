/*
 * Builds the map control, whose start step puts a new uuid in config.flag before it calls compile
 * and then mark.
 */
import { uuid } from '@/lib/format/keys'
import { widgetControl } from '../widget-control'
import { mapEvents } from './events'

export const regionMap = widgetControl({
  type: 'map',
  view: () => import('@/components/chart/map/RegionMap.vue'),
  rows: { code: 'datasource', isWhole: true },
  events: mapEvents,
  start({ config }, { compile, mark }) {
    config.flag = uuid()
    compile()
    mark()
  },
})
