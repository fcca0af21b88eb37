import { defineDesign } from '@/components/designer/core/control-design'

export const video = defineDesign({
  type: 'video',
  defaults: {
    type: 'video',
    title: '视频播放',
    icon: 'icon iconfont qelu-common-yinhangqia-xianxing',
    name: '',
    visible: true,
    cols: [],
    options: {},
  },
})
