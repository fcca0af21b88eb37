/*
 * Defines the card menu as a widget whose rows come from the data set named in datasource, and
 * warns with a toast if none is set.
 */
import { isBlank } from '@common/blank'
import { toast } from '@/lib/messages'
import { paddedBox } from '../../item/box-style'
import { widgetControl } from '../widget-control'
import { cardMenuEvents } from './events'

export const cardmenu = widgetControl(
  {
    type: 'cardmenu',
    view: () => import('@/components/widgets/cardmenu/CardMenu.vue'),
    rows: { code: 'datasource', recordFirst: true, isWhole: true },
    events: cardMenuEvents,
    // A blank datasource gives the text of the warning; undefined means that nothing is lacking.
    unset: ({ datasource }) => (isBlank(datasource) ? '卡片菜单数据源未设置' : undefined),
    tellUnset: (text) => toast.warning(text),
  },
  { box: paddedBox, neededFields: ({ titlefield }) => [titlefield] },
)
