import type { EventScript } from '@/lib/scripts/events'

/** The scripts of a comment control's design. */
export const commentEvents = [
  {
    key: 'clickevent',
    method: 'comment_{key}_click',
    params: ['content', 'sourceid', 'parentid'],
    fault: '挂载评论组件[{name}]消息发送事件出错:',
  },
  { key: 'unloginevent', method: 'comment_{key}_unlogin', fault: '挂载评论组件[{name}]未登录事件出错:' },
] as const satisfies readonly EventScript[]
