/*
 * Defines clock and countdown as widgets whose views are imported on demand, both placed by the
 * same `box`. The countdown adds its event script, the register `timerrefs` and the names of two
 * calls, to start and to stop it.
 */
import type { ControlDescriptor } from '@common/design'
import { withUnit } from '@/kit/design-values'
import { placeStyle } from '../../item/box-style'
import { widgetControl } from '../widget-control'
import { timerEvents } from './events'

/** It may stand over its neighbours, but not over their lists. */
const box = (config: ControlDescriptor) => ({
  position: 'relative' as const,
  ...placeStyle(config),
  zIndex: 10,
  width: withUnit(config.width) || '100%',
  height: 'auto',
})

export const clock = widgetControl(
  { type: 'clock', view: () => import('@/components/screencontrol/ZolvaClock.vue') },
  { box },
)

export const timer = widgetControl(
  {
    type: 'timer',
    view: () => import('@/components/screencontrol/ZolvaTimer.vue'),
    events: timerEvents,
    register: 'timerrefs',
    calls: ['startTimer', 'stopTimer'],
  },
  { box },
)
