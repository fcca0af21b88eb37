import { defineDesign } from '@/components/designer/core/control-design'

export const button = defineDesign({
  type: 'button',
  defaults: {
    type: 'button',
    title: '按钮',
    icon: 'icon iconfont qelu-common-biaodanzujian-anniu',
    name: '',
    visible: true,
    text: '按钮',
    btnfun: 'custom',
    btntype: 'primary',
    size: 'small',
    margin: '0 0 18px 0',
    padding: '',
    disabled: false,
    clickevent: '',
  },
})
