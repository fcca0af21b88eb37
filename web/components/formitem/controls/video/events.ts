import type { EventScript } from '@/lib/scripts/events'

/** The scripts of a video player's design. `player` tells length and position, and sets the position. */
export const videoEvents = [
  {
    key: 'playevent',
    method: 'playevent',
    params: ['player', 'config'],
    fault: '挂载[{name}]开始播放视频事件出错:',
  },
  {
    key: 'readyvent',
    method: 'readyvent',
    params: ['player', 'config'],
    fault: '挂载[{name}]视频播放准备完成事件出错:',
  },
  {
    key: 'timeupdatevent',
    method: 'timeupdatevent',
    params: ['player', 'config'],
    fault: '挂载[{name}]播放进度事件出错:',
  },
  {
    key: 'endevent',
    method: 'endevent',
    params: ['player', 'config'],
    fault: '挂载[{name}]播放完毕事件出错:',
  },
] as const satisfies readonly EventScript[]
