import { defineDesign } from '@/components/designer/core/control-design'

export const card = defineDesign({
  type: 'card',
  defaults: {
    type: 'card',
    title: '卡片',
    icon: 'icon iconfont qelu-common-yinhangqia-xianxing',
    name: '',
    visible: true,
    shadow: 'never',
    usercssname: 'zolva_vocard',
    cardstyle: 'margin:0px 8px 8px 8px',
    bodystyle: 'padding:10px',
    pagesize: 50,
    display: '',
    cols: [],
    options: {},
  },
  preview: { frame: 'grid' },
})
