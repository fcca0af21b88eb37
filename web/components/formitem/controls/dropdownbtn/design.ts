import { defineDesign } from '@/components/designer/core/control-design'

export const dropdownbtn = defineDesign({
  type: 'dropdownbtn',
  defaults: {
    type: 'dropdownbtn',
    title: '下拉按钮',
    icon: 'icon iconfont qelu-common-biaodanzujian-anniu',
    name: '',
    visible: true,
    btns: [],
    btntype: 'primary',
    size: 'small',
    margin: '0 0 18px 0',
    padding: '',
    disabled: false,
    clickevent: '',
  },
})
