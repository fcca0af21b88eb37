import type { EventScript } from '@/lib/scripts/events'

/** The script of a signature control's design. */
export const signEvents = [
  {
    key: 'signedevent',
    method: 'sign_click',
    params: ['imgdata'],
    async: true,
    fault: '挂载签名[{name}]签名完成事件出错:',
  },
] as const satisfies readonly EventScript[]
