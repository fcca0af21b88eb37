import type { EventScript } from '@/lib/scripts/events'
import { visibleFormula } from '../../item/events'
import { clickScript } from '../button/events'
import { entryScript } from '../dropdownbtn/events'

/** Of each button in the group. */
export const groupEntryEvents: readonly EventScript[] = [
  { ...visibleFormula, method: 'visible_formula{key}' },
  {
    ...clickScript,
    evenBlank: false,
    // A search button runs its own.
    when: ({ type }) => type !== 'searchbutton',
    fault: '按钮 {text}[{name}] 自定义事件错误：',
  },
  entryScript,
]
