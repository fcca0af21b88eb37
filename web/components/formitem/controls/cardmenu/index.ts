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
    start({ config }, { compile }) {
      if (isBlank(config.datasource)) toast.warning('卡片菜单数据源未设置')
      else compile()
    },
  },
  { box: paddedBox },
)
