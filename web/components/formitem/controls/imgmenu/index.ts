import { isBlank } from '@common/blank'
import { toast } from '@/lib/messages'
import { widgetControl } from '../widget-control'
import { imageMenuEvents } from './events'

export const imgmenu = widgetControl({
  type: 'imgmenu',
  view: () => import('@/components/widgets/imgmenu/ImageMenu.vue'),
  events: imageMenuEvents,
  start({ config }, { compile }) {
    if (isBlank(config.datasource)) toast.warning('图片菜单数据源未设置')
    else compile()
  },
})
