import { widgetControl } from '../widget-control'
import { dataCardEvents } from './events'

const cards = (type: string) =>
  widgetControl({
    type,
    view: () => import('@/components/widgets/datacards/DataCards.vue'),
    rows: { code: 'options.datasource' },
    events: dataCardEvents,
  })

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
