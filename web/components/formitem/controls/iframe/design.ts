import { defineDesign } from '@/components/designer/core/control-design'

export const iframe = defineDesign({
  type: 'iframe',
  defaults: {
    type: 'iframe',
    title: 'IFrame',
    icon: 'icon iconfont qelu-common-yinhangqia-xianxing',
    name: '',
    visible: true,
    cols: [],
    options: { src: '', width: '100%', height: '400px' },
  },
})
