/*
 * Registers the big-screen ornament, and reports a missing source or field only while binding is
 * on, since an unbound ornament needs neither.
 */
import { isEmptyText } from '@common/blank'
import { isOn } from '@common/design'
import { screenControl } from '../screen-control'

export const decoration = screenControl({
  type: 'decoration',
  view: () => import('@/components/screencontrol/decoration/Ornament.vue'),
  faults: (config) =>
    isOn(config.isbind)
      ? [
          [isEmptyText(config.datasource), '装饰部件未设定数据源'],
          [isEmptyText(config.field), '装饰部件未设定数据源字段名称'],
        ]
      : [],
})
