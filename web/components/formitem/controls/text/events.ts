import type { EventScript } from '@/lib/scripts/events'

const enterScript: EventScript = {
  key: '',
  method: 'text_{key}_enter',
  async: true,
  fault: '挂载文本框[{name}]进入事件出错:',
}

/** Of the buttons in a box. */
export const partScript: EventScript = {
  key: 'txtbtnclickevent',
  click: true,
  method: 'text_{key}_click',
  params: ['pos'],
  async: true,
  evenBlank: true,
  fault: '挂载文本框[{name}]按钮点击事件出错:',
}

export const textEvents: readonly EventScript[] = [
  partScript,
  { ...enterScript, key: 'txtfocusevent' },
  // Older designs have it under another name.
  { ...enterScript, key: 'txtenterevent', when: ({ txtfocusevent }) => !String(txtfocusevent ?? '').trim() },
]
