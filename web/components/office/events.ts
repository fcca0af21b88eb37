import type { EventScript } from '@/lib/scripts/events'

/** The script of an office document's design. */
export const officeEvents = [
  { key: 'onloadevent', method: 'afterLoad', params: ['name'], fault: '文档加载完事件代码错误:' },
] as const satisfies readonly EventScript[]
