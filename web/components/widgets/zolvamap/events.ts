import type { EventScript } from '@/lib/scripts/events'

/** The scripts of a map's design. */
export const mapEvents = [
  { key: 'clickevent', click: true, method: 'clickevent', params: ['data'], fault: '标记点击事件代码错误:' },
  { key: 'posevent', method: 'posevent', params: ['data'], fault: '坐标拾取事件代码错误:' },
  { key: 'loadevent', method: 'loadevent', params: ['map'], fault: '地图加载后事件代码错误:' },
  { key: 'aftermarker', method: 'aftermarker', params: ['map'], fault: '标记显示后后事件代码错误:' },
] as const satisfies readonly EventScript[]
