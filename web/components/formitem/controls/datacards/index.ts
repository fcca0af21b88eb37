/*
 * Builds ten card widgets that differ only in their type: one factory gives them the same view,
 * the same source of rows and the same click script, and names the options that count as content.
 */
import { drawnByOptions, widgetControl } from '../widget-control'
import { dataCardEvents } from './events'

/** What people read on one card or another; its icon and colour say nothing alone. */
const contents = 'title subtitle name text content list count allcount price date src'.split(' ')

const cards = (type: string) =>
  drawnByOptions(
    widgetControl({
      type,
      // Imported on demand, so registering ten types doesn't load the component.
      view: () => import('@/components/widgets/datacards/DataCards.vue'),
      rows: { code: 'options.datasource' },
      events: dataCardEvents,
    }),
    contents,
  )

export const dataTabs = cards('data-tabs')
export const dataBox = cards('data-box')
export const dataText = cards('data-cardtext')
export const dataDisplay = cards('data-display')
export const dataIcons = cards('data-icons')
export const dataProgress = cards('data-progress')
export const dataRotate = cards('data-rotate')
export const dataPanel = cards('data-panel')
export const dataPrice = cards('data-price')
export const dataImages = cards('data-img')
