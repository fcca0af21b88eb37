import type { EventScript } from '@/lib/scripts/events'

/** The scripts of an online document's design. */
export const onlineDocumentEvents = [
  {
    key: 'onbeforeloadevent',
    method: 'beforeLoad',
    params: ['docpara', 'docinfo'],
    async: true,
    fault: '文档加载前事件代码错误:',
  },
  {
    key: 'onloadevent',
    method: 'afterLoad',
    params: ['docinstance'],
    async: true,
    fault: '文档加载完事件代码错误:',
  },
] as const satisfies readonly EventScript[]

/** The script of a comparison's design. */
export const compareEvents = [
  {
    key: 'onbeforeloadevent',
    method: 'beforeLoad',
    params: ['docinfo'],
    async: true,
    fault: '文档对比加载前事件代码错误:',
  },
] as const satisfies readonly EventScript[]
