/*
 * Sets up the runtime calendar as a widget that is loaded on demand, and checks whether a timeline
 * view lacks the fields that label its resources.
 */
import type { ControlDescriptor } from '@common/design'
import { textOf } from '@/lib/format/text'
import { toast } from '@/lib/messages'
import { widgetControl } from '../widget-control'
import { calendarEvents } from './events'

function lackOf({ defview, labelfield, labelfieldid, labelfieldid1 }: ControlDescriptor): string | undefined {
  // `labelfield` is enough by itself; the other two count only as a pair.
  const hasResources = labelfield || (labelfieldid && labelfieldid1)
  return textOf(defview).startsWith('resource') && !hasResources
    ? '日历控件未设置[左(右)测项目编号字段未设置]'
    : undefined
}

export const calendar = widgetControl({
  type: 'calendar',
  view: () => import('@/components/widgets/zolvacalendar/ZolvaCalendar.vue'),
  rows: { code: 'datasource', isWhole: true },
  events: calendarEvents,
  register: 'calendar',
  calls: ['setData'],
  unset: lackOf,
  start({ config }, { register, compile }) {
    // A lack is only noted, after registering and compiling are done.
    register()
    compile()
    const lack = lackOf(config)
    if (lack) toast.note(lack)
  },
})
