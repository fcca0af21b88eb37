import { say } from '@common/sentence'
import type { EventScript } from '@/lib/scripts/events'

const fault = say`自定义代码错误,函数名[${'菜单点击事件'}]错误原因:`

/** The script of a menu's design, which gets the entry that was clicked. */
export const menuEvents = [
  {
    key: 'clickevent',
    click: true,
    method: 'menuClick1',
    params: ['item'],
    async: true,
    evenBlank: true,
    fault,
    logs: fault,
  },
] as const satisfies readonly EventScript[]
