/*
 * Registers the picture menu with a view loaded on demand; a blank data source is reported as a
 * warning toast and not as an alert.
 */
import { isBlank } from '@common/blank'
import { toast } from '@/lib/messages'
import { widgetControl } from '../widget-control'
import { imageMenuEvents } from './events'

export const imgmenu = widgetControl({
  type: 'imgmenu',
  view: () => import('@/components/widgets/imgmenu/ImageMenu.vue'),
  events: imageMenuEvents,
  unset: ({ datasource }) => (isBlank(datasource) ? '图片菜单数据源未设置' : undefined),
  tellUnset: (text) => toast.warning(text),
})
