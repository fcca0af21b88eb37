import type { EventScript } from '@/lib/scripts/events'
import { visibleFormula } from '../../item/events'
import { clickScript } from '../button/events'

/** Of each button in the group. */
export const groupEntryEvents: readonly EventScript[] = [
  { ...visibleFormula, method: 'visible_formula{key}' },
  {
    ...clickScript,
    evenBlank: false,
    // Search and dropdown buttons run their own.
    when: ({ type }) => type === 'button',
    fault: '按钮 {text}[{name}] 自定义事件错误：',
  },
]
