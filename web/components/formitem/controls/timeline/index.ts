import { isBlank } from '@common/blank'
import { widgetControl } from '../widget-control'
import { timelineEvents } from './events'

export const timeline = widgetControl(
  {
    type: 'timeline',
    view: () => import('@/components/widgets/zolvatimeline/ZolvaTimeline.vue'),
    rows: { code: 'options.datasource' },
    events: timelineEvents,
  },
  {
    framed: 'group',
    unset: ({ options }) => (isBlank(options?.datasource) ? '数据源未设置' : undefined),
  },
)
