import { defineDesign } from '@/components/designer/core/control-design'

export const transfer = defineDesign({
  type: 'transfer',
  defaults: {
    type: 'transfer',
    title: '穿梭框',
    icon: 'icon iconfont qelu-common-liebiao',
    name: '',
    visible: true,
    titles: ['列表1', '列表2'],
    height: 300,
    btntexts: [],
    disabled: false,
    widthclass: '',
    filterable: true,
    defaultValue: [],
    options: { visible: true, labelcolor: '', labelfontsize: 14 },
    cols: [],
  },
})
