import { say } from '@common/sentence'
import type { EventScript } from '@/lib/scripts/events'

/** The script of a table view's own buttons. All others are the grid's. */
export const tableViewEvents = [
  {
    key: 'clickevent',
    click: true,
    method: 'clickevent1',
    params: ['btnname'],
    async: true,
    evenBlank: true,
    logs: say`自定义代码错误,函数名[${'部件按钮点击事件'}]错误原因:`,
  },
] as const satisfies readonly EventScript[]
