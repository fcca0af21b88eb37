import { widgetControl } from '../widget-control'

export const marquee = widgetControl({
  type: 'marquee',
  view: () => import('@/components/widgets/marquee/Marquee.vue'),
  rows: { code: 'datasource', from: ['remotedata'] },
})
