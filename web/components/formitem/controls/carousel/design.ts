import { defineDesign } from '@/components/designer/core/control-design'

export const carousel = defineDesign({
  type: 'carousel',
  defaults: {
    type: 'carousel',
    title: '走马灯',
    icon: 'icon iconfont qelu-common-guochengjiankong-duopingxianshi',
    name: '',
    visible: true,
    field: '',
    options: {
      options: [],
      width: '100px',
      height: '200px',
      datasource: '',
      autoplay: true,
      interval: 3000,
      indicatorposition: 'outside',
      arrow: 'hover',
      type: '',
      loop: true,
      direction: 'horizontal',
      fromdatasource: false,
    },
  },
  preview: { labelled: true },
})
