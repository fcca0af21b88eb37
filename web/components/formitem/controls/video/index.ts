import { widgetControl } from '../widget-control'
import { videoEvents } from './events'

export const video = widgetControl({
  type: 'video',
  view: () => import('@/components/widgets/video/ZolvaVideo.vue'),
  events: videoEvents,
  register: 'videorefs',
  calls: ['doPlay', 'stopPlay'],
  start(_video, { register, compile }) {
    register()
    compile()
  },
})
