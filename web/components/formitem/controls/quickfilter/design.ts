import { defineDesign } from '@/components/designer/core/control-design'

export const quickfilter = defineDesign({
  type: 'quickfilter',
  defaults: {
    type: 'quickfilter',
    title: '快速过滤',
    icon: 'icon iconfont qelu-common-chaxun',
    visible: true,
    gridconfig: '',
    size: 'mini',
    laytype: '',
  },
})
