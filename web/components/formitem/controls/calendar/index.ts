import { textOf } from '@/lib/format/text'
import { toast } from '@/lib/messages'
import { widgetControl } from '../widget-control'
import { calendarEvents } from './events'

export const calendar = widgetControl({
  type: 'calendar',
  view: () => import('@/components/widgets/zolvacalendar/ZolvaCalendar.vue'),
  rows: { code: 'datasource', isWhole: true },
  events: calendarEvents,
  register: 'calendar',
  calls: ['setData'],
  start(widget, { register, compile }) {
    register()
    compile()
    const { defview, labelfield, labelfieldid, labelfieldid1 } = widget.config
    const hasResources = labelfield || (labelfieldid && labelfieldid1)
    if (textOf(defview).startsWith('resource') && !hasResources) {
      toast.note('日历控件未设置[左(右)测项目编号字段未设置]')
    }
  },
})
