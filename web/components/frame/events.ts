import type { EventScript } from '@/lib/scripts/events'
import type { Frame } from './frame'

/** The scripts of a configured frame. */
export const frameEvents: readonly EventScript<keyof Frame>[] = [
  { key: 'loadevent', method: 'onload', async: true, fault: '自定义加载后事件错误：' },
  { key: 'exitevent', method: 'userExit', async: true, fault: '自定义退出后事件错误：' },
]

/** The server's script for every main frame. */
export const serverScript: EventScript = { key: 'body', method: 'indexfun', async: true }
