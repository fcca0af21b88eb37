import { defineDesign } from '@/components/designer/core/control-design'

export const divider = defineDesign({
  type: 'divider',
  defaults: {
    type: 'divider',
    title: '分割线',
    icon: 'icon iconfont qelu-common-ditu-youxia-suofang',
    name: '',
    visible: true,
    textalign: 'left',
    options: { datasource: '', direction: 'horizontal', contentposition: 'center', label: '' },
  },
})
