import { isBlank } from '@common/blank'
import { isOn } from '@common/design'
import { alertBox } from '@/lib/messages'
import { widgetControl } from '../widget-control'
import { boxMenuEvents } from './events'

export const zolvaboxmenu = widgetControl({
  type: 'zolvaboxmenu',
  view: () => import('@/components/widgets/zolvaboxmenu/ZolvaBoxMenu.vue'),
  rows: { code: 'options.datasource' },
  events: boxMenuEvents,
  start({ config }, { compile }) {
    config.colors ??= []
    compile()
    const { bremote, datasource, labelfield, iconfield } = config.options ?? {}
    if (!isOn(bremote)) return
    if (isBlank(datasource)) void alertBox('宫格导航数据源未设置')
    if (isBlank(labelfield) || isBlank(iconfield)) void alertBox('宫格导航属性字段未设置')
  },
})
