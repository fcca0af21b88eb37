import { isOn } from '@common/design'
import { isMissing } from '@/components/screencontrol/screen-widget'
import { screenControl } from '../screen-control'

export const decoration = screenControl({
  type: 'decoration',
  view: () => import('@/components/screencontrol/decoration/Ornament.vue'),
  faults: ({ config }) =>
    isOn(config.isbind)
      ? [
          [isMissing(config.datasource), '装饰部件未设定数据源'],
          [isMissing(config.field), '装饰部件未设定数据源字段名称'],
        ]
      : [],
})
