/*
 * Declares the search script of the drop-down, an asynchronous one that gets the typed query.
 */
import type { EventScript } from '@/lib/scripts/events'

export const selectEvents: readonly EventScript[] = [
  {
    key: 'searchevent',
    method: 'select_{key}_search',
    params: ['query'],
    async: true,
    evenBlank: true,
    throws: true,
    fault: '挂载下拉框[{name}]搜索事件出错:',
  },
]
