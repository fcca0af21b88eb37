import { defineDesign } from '@/components/designer/core/control-design'

export const zolvaheadertab = defineDesign({
  type: 'zolvaheadertab',
  defaults: {
    type: 'zolvaheadertab',
    title: 'Tab导航',
    icon: 'icon iconfont qelu-common-liebiao',
    name: '',
    visible: true,
    options: {},
    defaultValue: '',
    cols: [],
  },
})
