import { defineDesign } from '@/components/designer/core/control-design'

export const searchbutton = defineDesign({
  type: 'searchbutton',
  defaults: {
    type: 'searchbutton',
    title: '查询按钮',
    icon: 'icon iconfont qelu-common-sousuo-xianxing',
    name: '',
    visible: true,
    text: '查询',
    gridconfig: '',
    btntype: 'primary',
    btnsize: 'small',
    options: { inline: 'block' },
    clickevent: '',
  },
})
