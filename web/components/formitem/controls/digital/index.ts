/*
 * Registers the number flipper for big screens with a view loaded on demand; a missing source and
 * an unset value field are reported independently.
 */
import { isEmptyText } from '@common/blank'
import { clickEvents } from '@/components/screencontrol/events'
import { hasNoSource } from '@/components/screencontrol/screen-widget'
import { screenControl } from '../screen-control'

export const digital = screenControl({
  type: 'digital',
  view: () => import('@/components/screencontrol/digital/FlipCounter.vue'),
  events: clickEvents,
  faults: (config) => [
    [hasNoSource(config), '翻牌器数据源为空'],
    [isEmptyText(config.valuefield), '翻牌器值字段未设置'],
  ],
})
