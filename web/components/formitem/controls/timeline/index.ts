import { isBlank } from '@common/blank'
import { isOn } from '@common/design'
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
    neededFields: ({ istemplate, options }) => [options?.datefield, !isOn(istemplate) && options?.desfield],
    unset: ({ options }) => (isBlank(options?.datasource) ? '数据源未设置' : undefined),
  },
)
